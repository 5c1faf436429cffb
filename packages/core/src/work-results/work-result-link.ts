/*
 * Names the service that a link leads to. The URL is parsed once and tried against the registry
 * from top to bottom, where the first match wins. A link that no entry matches is labelled with
 * its host, and one without a host with a plain word.
 */
import { displayNameForSlug } from '../integrations/integration-names';

export interface RecognizedLink {
  id: string;
  serviceLabel: string;
}

/** Whether the URL is on the host or one of its subdomains. */
export function isHost(url: URL, host: string): boolean {
  // The dot keeps "notgithub.com" from passing as "github.com", while "team.notion.so" still
  // counts as "notion.so".
  return url.hostname === host || url.hostname.endsWith(`.${host}`);
}

/**
 * The default empty prefix accepts every path on the host.
 */
function on(host: string, pathPrefix = '') {
  return (url: URL) => isHost(url, host) && url.pathname.startsWith(pathPrefix);
}

function withoutWww(url: URL): string {
  return url.hostname.replace(/^www\./, '');
}

function isCalendarLink(url: URL): boolean {
  // The second case takes the bare or "www" host only, because `isHost` would also accept
  // "docs.google.com/calendar".
  return (
    isHost(url, 'calendar.google.com') ||
    (withoutWww(url) === 'google.com' && url.pathname.startsWith('/calendar'))
  );
}

const WORK_RESULT_LINK_REGISTRY: (RecognizedLink & { matches: (url: URL) => boolean })[] = [
  { id: 'google-docs', serviceLabel: 'Google Doc', matches: on('docs.google.com', '/document') },
  { id: 'google-sheets', serviceLabel: 'Google Sheet', matches: on('docs.google.com', '/spreadsheets') },
  { id: 'google-slides', serviceLabel: 'Google Slides', matches: on('docs.google.com', '/presentation') },
  { id: 'google-drive', serviceLabel: 'Google Drive', matches: on('drive.google.com') },
  { id: 'google-calendar', serviceLabel: displayNameForSlug('google-calendar'), matches: isCalendarLink },
  { id: 'notion', serviceLabel: 'Notion page', matches: on('notion.so') },
  { id: 'linear', serviceLabel: 'Linear issue', matches: on('linear.app') },
  { id: 'figma', serviceLabel: 'Figma file', matches: on('figma.com') },
  { id: 'github', serviceLabel: displayNameForSlug('github'), matches: on('github.com') },
  { id: 'airtable', serviceLabel: 'Airtable', matches: on('airtable.com') },
  { id: 'dropbox', serviceLabel: 'Dropbox', matches: on('dropbox.com') },
];

/** Names the service behind a link, or else its host. */
export function recognizeWorkResultLink(url: string): RecognizedLink {
  const parsed = URL.parse(url);
  const known = parsed && WORK_RESULT_LINK_REGISTRY.find(({ matches }) => matches(parsed));
  if (known) return { id: known.id, serviceLabel: known.serviceLabel };
  // `||` rather than `??`, since a URL such as "mailto:a@b" parses but has an empty hostname.
  return { id: 'unknown', serviceLabel: (parsed && withoutWww(parsed)) || 'Link' };
}
