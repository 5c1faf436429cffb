export type IntegrationStatus =
  | 'available'
  | 'pending'
  | 'connected'
  | 'auth_required'
  | 'permission_limited'
  | 'degraded'
  | 'setup_failed'
  | 'provider_unavailable'
  | 'failed';

interface Diagnosed {
  /** What the user should do, such as "reconnect" or "check_permissions". */
  recommendedAction?: string;
  diagnosticsSummary?: unknown;
}

export interface ConnectedAccount extends Diagnosed {
  /** The backend's id of this connection, also called its source id. */
  id: string;
  accountIndex: number;
  /** The user's own name for the account. */
  label?: string;
  /** The provider's name for it, such as an address. */
  accountLabel?: string;
  state: Exclude<IntegrationStatus, 'available' | 'failed' | 'setup_failed'>;
  selfIdentifiers?: string[];
  selfChannels?: string[];
}

interface IntegrationFields extends Diagnosed {
  name: string;
  provider: string;
  /** An emoji or the address of an image. May be empty. */
  icon: string;
  status: IntegrationStatus;
  category: string;
  keywords: string[];
  tagline?: string;
  accountLabel?: string;
  /** To connect it again would only renew the account that it has. */
  hasOneAccount?: boolean;
}

/** An app as the backend lists it. */
export interface IntegrationCatalogItem extends IntegrationFields {
  slug: string;
  /** "mcp", "local", "composio" or "direct". A local app is reached on this machine and has no server. */
  backendType?: string;
  /** "macos", "windows" or "linux", for an app that exists only there. */
  platform?: string;
  connectedAccounts: ConnectedAccount[];
}

/** An app as the pages receive it. */
export interface IntegrationListItem extends IntegrationFields {
  /** The app's slug. */
  id: string;
  type: 'mcp' | 'local' | 'api';
  /** Absent rather than empty. */
  connectedAccounts?: ConnectedAccount[];
}

/** One account of an app: `id` is the display slug that was asked for, and `status` the account's. */
export interface IntegrationDetail extends IntegrationListItem {
  workspaceId: string;
  /** When the app was connected. */
  createdAt?: number;
  /** When it was last used. */
  lastTestedAt?: number;
}

export function sourceNeedsReconnect({
  status,
  recommendedAction = '',
}: Pick<IntegrationListItem, 'status' | 'recommendedAction'>): boolean {
  return (
    ['auth_required', 'permission_limited', 'degraded', 'setup_failed'].includes(status) ||
    ['reconnect', 'check_permissions'].includes(recommendedAction)
  );
}
