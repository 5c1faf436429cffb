/**
 * Supplies the wording that describes what Ostral can do, in general and for each integration. The
 * general list is constant, while `describeIntegrationCapability` looks up an integration by its
 * slug and falls back to a sentence made from its name. An integration without an entry therefore
 * still gets a description.
 */
export interface SuggestionIntegrationRef {
  slug: string;
  name: string;
  category?: string;
}

/**
 * One shared array for all importers, and not frozen: code that needs another order or more
 * entries must copy it first.
 */
export const OSTRAL_BUILTIN_CAPABILITIES = [
  "Chain capabilities across multiple connected apps in one task — read from one app, decide, then act in another. This is Ostral's signature pattern and where it delivers the most value.",
  'Draft messages, emails, comments, and issues in any medium without auto-sending. The user reviews before anything goes out, so drafting is always safe to suggest.',
  "Search the user's memory and prior Ostral sessions to continue or build on previous work, not start from scratch every time.",
  'Browse the web and synthesize research across multiple sources.',
  "Read, write, and edit files in the user's local workspace.",
  'Summarize, extract, and structure information from screenshots, documents, and pasted text.',
  'Plan multi-step work and execute it over time, asking the user when blocked.',
];

/**
 * The keys must equal the slugs exactly, case included, since the lookup does not normalise them.
 * A misspelt key raises no error; the integration just gets the general sentence.
 */
const INTEGRATION_CAPABILITY_DESCRIPTIONS = new Map([
  ['gmail', 'Search and read mail, sum up threads, and draft replies and new messages.'],
  ['outlook', 'Search and read mail and calendar events, and draft replies and invitations.'],
  ['google-calendar', 'Read the schedule, find free times, and draft or change events.'],
  ['google-workspace', 'Find, read, create and edit documents, spreadsheets and files in Drive.'],
  ['slack', 'Search and read channels, threads and direct messages, and draft messages.'],
  ['linear', 'Search issues and projects, and create, update and comment on issues.'],
  ['github', 'Read code, issues and pull requests, and draft issues, comments and reviews.'],
  ['hubspot', 'Look up and update contacts, companies and deals, and log notes.'],
  ['notion', 'Search and read pages and databases, and create or edit pages.'],
  ['linkedin', 'Look up people and companies, and draft messages and posts.'],
  ['whatsapp', 'Read recent chats and draft replies.'],
  ['imessage', 'Read recent conversations and draft texts.'],
  ['apple-notes', 'Search, read and write notes.'],
]);

export function describeIntegrationCapability({ slug, name }: SuggestionIntegrationRef): string {
  // A slug `wiki` with the name `Wiki` has no entry and gives `Read and write data in Wiki.`
  return INTEGRATION_CAPABILITY_DESCRIPTIONS.get(slug) ?? `Read and write data in ${name}.`;
}
