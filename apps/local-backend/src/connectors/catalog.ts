import type { ConnectedAccount, IntegrationCatalogItem } from '@ostral/core/integrations/integration';
import { type Connector, readConnectors } from './connectors-file';

type App = Omit<IntegrationCatalogItem, 'status' | 'connectedAccounts'>;

const onMac = { provider: 'apple', backendType: 'local', platform: 'macos' };

/** The app reaches these on the machine itself, so they need no server. */
const MAC_APPS: App[] = [
  {
    ...onMac,
    slug: 'imessage',
    name: 'iMessage',
    icon: '',
    category: 'Messaging',
    keywords: ['messages', 'sms', 'text'],
    tagline: 'Read your messages and draft replies',
  },
  {
    ...onMac,
    slug: 'apple-notes',
    name: 'Apple Notes',
    icon: '',
    category: 'Notes',
    keywords: ['notes', 'icloud'],
    tagline: 'Search, read and write your notes',
  },
];

export function listApps(connectors: Connector[]): App[] {
  const listed = connectors.map(({ slug, name, tagline, icon, category, keywords }) => ({
    slug,
    name,
    tagline,
    icon,
    category,
    keywords,
    provider: slug,
    backendType: 'mcp',
  }));
  const local = process.platform === 'darwin' ? MAC_APPS : [];
  return [...listed, ...local.filter((app) => !listed.some(({ slug }) => slug === app.slug))];
}

/** A list with a fault counts as one with apps, so that using it can say what to mend. */
export function hasApps(dataDir: string): boolean {
  try {
    return listApps(readConnectors(dataDir)).length > 0;
  } catch {
    return true;
  }
}

export function toCatalogItem(app: App, connectedAccounts: ConnectedAccount[]): IntegrationCatalogItem {
  const best = connectedAccounts.find(({ state }) => state === 'connected') ?? connectedAccounts[0];
  return { ...app, hasOneAccount: true, status: best?.state ?? 'available', connectedAccounts };
}
