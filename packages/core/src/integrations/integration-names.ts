/**
 * Turns integration slugs into names for people and cuts the app's prefix off tool names. Both
 * jobs can drop the account number, so "gmail-3" is handled as "gmail", and both give back their
 * input when nothing matches. Names come from the table below by exact key. Prefixes are taken
 * from the slug and then from a table of aliases, for tools that spell the app differently.
 */
export const INTEGRATION_DISPLAY_NAMES: Readonly<Record<string, string>> = {
  gmail: 'Gmail',
  'google-calendar': 'Google Calendar',
  imessage: 'iMessage',
  affinity: 'Affinity',
  ahrefs: 'Ahrefs',
  airtable: 'Airtable',
  amplemarket: 'Amplemarket',
  amplitude: 'Amplitude',
  'apple-notes': 'Apple Notes',
  asana: 'Asana',
  attio: 'Attio',
  box: 'Box',
  calendly: 'Calendly',
  clickup: 'ClickUp',
  dropbox: 'Dropbox',
  'fellow-ai': 'Fellow AI',
  fireflies: 'Fireflies',
  'follow-up-boss': 'Follow Up Boss',
  github: 'GitHub',
  'google-analytics': 'Google Analytics',
  'google-bigquery': 'BigQuery',
  'google-docs': 'Google Docs',
  'google-drive': 'Google Drive',
  'google-search-console': 'Google Search Console',
  'google-sheets': 'Google Sheets',
  'google-slides': 'Google Slides',
  'google-workspace': 'Google Workspace',
  gorgias: 'Gorgias',
  grain: 'Grain',
  granola: 'Granola',
  hubspot: 'HubSpot',
  instagram: 'Instagram',
  intercom: 'Intercom',
  klaviyo: 'Klaviyo',
  linear: 'Linear',
  linkedin: 'LinkedIn',
  logfire: 'Logfire',
  mailchimp: 'Mailchimp',
  metabase: 'Metabase',
  miro: 'Miro',
  mixpanel: 'Mixpanel',
  monday: 'monday.com',
  notion: 'Notion',
  omni: 'Omni',
  'one-drive': 'OneDrive',
  otter: 'Otter',
  outlook: 'Microsoft Outlook',
  pipedrive: 'Pipedrive',
  posthog: 'PostHog',
  quickbooks: 'QuickBooks',
  salesforce: 'Salesforce',
  semrush: 'Semrush',
  sentry: 'Sentry',
  shopify: 'Shopify',
  slack: 'Slack',
  stripe: 'Stripe',
  supabase: 'Supabase',
  teams: 'Microsoft Teams',
  telegram: 'Telegram',
  tldv: 'tl;dv',
  trello: 'Trello',
  twitter: 'Twitter / X',
  typeform: 'Typeform',
  whatsapp: 'WhatsApp',
  xero: 'Xero',
  youtube: 'YouTube',
  zendesk: 'Zendesk',
  zoom: 'Zoom',
};

/** What an app's MCP tools may be prefixed with besides the app's slug. */
const INTEGRATION_TOOL_PREFIX_ALIASES = new Map([
  ['follow-up-boss', ['follow_up_boss']],
  ['google-analytics', ['google_analytics']],
  ['google-bigquery', ['googlebigquery']],
  ['google-calendar', ['googlecalendar', 'gcal']],
  ['google-search-console', ['google_search_console']],
  ['google-workspace', ['googlesuper', 'googledocs', 'googledrive', 'googlesheets']],
  ['one-drive', ['one_drive']],
  ['teams', ['microsoft_teams']],
]);

function withoutAccountNumber(slug: string): string {
  // The lookbehind wants a character before the hyphen, so "-2" is not reduced to nothing.
  // "one-drive" stays whole, as it does not end in digits.
  return slug.replace(/(?<=.)-\d+$/, '');
}

function knownName(slug: string): string | undefined {
  // A plain index would also find inherited members, so that "toString" would yield a function
  // instead of a name.
  return Object.hasOwn(INTEGRATION_DISPLAY_NAMES, slug) ? INTEGRATION_DISPLAY_NAMES[slug] : undefined;
}

/** The app's name, the same for each of its accounts. An unknown slug reads as itself. */
export function displayNameForSlug(slug: string): string {
  // The whole slug is tried first, so a table key that itself ended in a number would win over the
  // shortened one. An unknown "acme-2" is returned with its number.
  return knownName(slug) ?? knownName(withoutAccountNumber(slug)) ?? slug;
}

/** Drops the app's own prefix from a tool name: "gmail_send_email" on Gmail reads as "send_email". */
export function stripIntegrationPrefix(serverSlug: string, actionRaw: string): string {
  // Matching ignores case, but the result is cut from `actionRaw` and keeps its case: on "gmail",
  // "GMAIL_SEND_EMAIL" loses 5 characters and the separator, which leaves "SEND_EMAIL".
  const server = serverSlug.toLowerCase();
  const base = withoutAccountNumber(server);
  const action = actionRaw.toLowerCase();
  // The first candidate that fits wins, not the longest. For "google-calendar-2" they are
  // "google-calendar-2", "google-calendar", "googlecalendar" and "gcal", and "gcal_create_event"
  // fits the last. Requiring a separator keeps a longer word that merely begins like the app's
  // slug from being cut.
  const prefix = [server, base, ...(INTEGRATION_TOOL_PREFIX_ALIASES.get(base) ?? [])].find(
    (candidate) => action.startsWith(`${candidate}_`) || action.startsWith(`${candidate}-`),
  );
  return prefix === undefined ? actionRaw : actionRaw.slice(prefix.length + 1);
}
