import type { ConnectedAccount, IntegrationCatalogItem } from '@ostral/core/integrations/integration';
import { type Connector, readConnectors } from './connectors-file';

type App = Omit<IntegrationCatalogItem, 'status' | 'connectedAccounts'> & Pick<Connector, 'selfIdentifiers'>;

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
  const listed = connectors.map(({ slug, name, tagline, icon, category, keywords, selfIdentifiers }) => ({
    slug,
    name,
    tagline,
    icon,
    category,
    keywords,
    selfIdentifiers,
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

/** The list can name another server or key at any time, and says whose account that is. */
export function toCatalogItem(
  { selfIdentifiers: listed, ...app }: App,
  accounts: ConnectedAccount[],
): IntegrationCatalogItem {
  const connectedAccounts = accounts.map(({ accountLabel, ...account }) => {
    const selfIdentifiers = listed ?? account.selfIdentifiers;
    // Agents and users tell a business mailbox from a private one by its address.
    return { ...account, selfIdentifiers, accountLabel: accountLabel ?? selfIdentifiers?.[0] };
  });
  const best = connectedAccounts.find(({ state }) => state === 'connected') ?? connectedAccounts[0];
  return { ...app, hasOneAccount: true, status: best?.state ?? 'available', connectedAccounts };
}
