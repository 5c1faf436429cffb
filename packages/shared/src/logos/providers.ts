/*
 * Maps provider names to icon addresses and web hosts. Hosts come from a built-in table merged
 * with a JSON file in the configuration folder, which is read at the first lookup and kept in
 * memory from then on. Lookups lower-case the name they are given, so keys in the tables and in
 * the file must be lower case to be found.
 */
import { join } from 'node:path';
import { z } from 'zod';
import { getConfigDir } from '../config/config-dir';
import { readJsonFileSync } from '../files/read-json';
import { debug } from '../logging/debug';

const OFFICE_ICONS =
  'https://res.cdn.office.net/files/fabric-cdn-prod_20230815.002/assets/brand-icons/product/svg';

/** Providers whose hosts serve only their vendor's generic icon. An entry found broken is removed. */
export const PROVIDER_ICON_URLS = new Map([
  ['docs', 'https://ssl.gstatic.com/docs/documents/images/kix-favicon7.ico'],
  ['sheets', 'https://ssl.gstatic.com/docs/spreadsheets/favicon3.ico'],
  ['outlook', `${OFFICE_ICONS}/outlook_48x1.svg`],
  ['microsoft-calendar', `${OFFICE_ICONS}/outlook_48x1.svg`],
  ['teams', `${OFFICE_ICONS}/teams_48x1.svg`],
  ['sharepoint', `${OFFICE_ICONS}/sharepoint_48x1.svg`],
]);

/**
 * Some providers are also in PROVIDER_ICON_URLS; their host here serves once the direct icon has
 * been removed.
 */
const STATIC_PROVIDER_DOMAINS = {
  gmail: 'mail.google.com',
  'google-calendar': 'calendar.google.com',
  calendar: 'calendar.google.com',
  'google-workspace': 'workspace.google.com',
  drive: 'drive.google.com',
  outlook: 'outlook.live.com',
  'microsoft-calendar': 'outlook.live.com',
  onedrive: 'onedrive.live.com',
  teams: 'teams.microsoft.com',
  sharepoint: 'sharepoint.com',
  github: 'github.com',
  linear: 'linear.app',
  slack: 'slack.com',
  notion: 'notion.so',
  granola: 'granola.ai',
  otter: 'otter.ai',
  attio: 'attio.com',
  fireflies: 'fireflies.ai',
  asana: 'asana.com',
  airtable: 'airtable.com',
  hubspot: 'hubspot.com',
  amplitude: 'amplitude.com',
  miro: 'miro.com',
  mixpanel: 'mixpanel.com',
  dropbox: 'dropbox.com',
  box: 'box.com',
  shopify: 'shopify.com',
};

const cacheFileSchema = z.object({ domains: z.record(z.string(), z.string()) });

/**
 * Undefined means not loaded yet. A failed load still fills the map with the built-in hosts, so it
 * is not tried again in this process.
 */
let providerDomains: Map<string, string> | undefined;

function loadProviderDomainsCache(): [string, string][] {
  try {
    const { domains } = cacheFileSchema.parse(
      readJsonFileSync(join(getConfigDir(), 'provider-domains.json')),
    );
    const entries = Object.entries(domains);
    if (entries.length > 0) debug(`[logo] Loaded ${entries.length} cached provider domains`);
    return entries;
  } catch {
    // The file is optional: if it cannot be read or does not fit the schema, the built-in hosts
    // have to do.
    return [];
  }
}

/** A provider's canonical web host. The cache file is read once, and never overrides a built-in host. */
export function getProviderDomain(provider: string): string | undefined {
  // A later entry of a Map replaces an earlier one with the same key, so the built-in hosts must
  // come last.
  providerDomains ??= new Map([...loadProviderDomainsCache(), ...Object.entries(STATIC_PROVIDER_DOMAINS)]);
  return providerDomains.get(provider.toLowerCase());
}
