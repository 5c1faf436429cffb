/*
 * Finds a headline, a link and a few fields in data whose shape is not known beforehand.
 * summarizeMcpData first peels off a wrapper, then looks for a list, and treats what remains as a
 * single record. A list is described by its count and its first element, a record by its title,
 * and both rely on describeRecord. Data that offers none of this gives undefined.
 */
import { isRecord } from '@ostral/core/json/is-record';
import { optionalNumber } from '@ostral/core/json/loose-values';
import { asText, firstText, humanizeKey } from './result-text';

interface McpSummaryField {
  label: string;
  value: string;
  mono?: boolean;
}

export interface McpSummary {
  headline: string;
  subtitle?: string;
  url?: string;
  fields?: McpSummaryField[];
}

type Fields = Record<string, unknown>;

/**
 * The order is a ranking: findList takes the first of these keys that holds an array, wherever it
 * stands in the record.
 */
const LIST_KEYS =
  'items results matches nodes data result records entries issues messages pages rows hits'.split(' ');
/**
 * Under these keys the headline counts "results". Any other key is itself the noun, as in "42
 * issues".
 */
const GENERIC_LIST_KEYS = ['data', 'items', 'results', 'nodes', 'entries', 'result'];
const WRAPPER_KEYS = ['output', 'response'];
const TITLE_KEYS =
  'title name full_name display_name project_name subject summary message text identifier'.split(' ');
const URL_KEYS =
  'url html_url htmlUrl permalink permalink_url web_url webUrl link profile_url display_url'.split(' ');
/**
 * One title and one link are shown apart from the fields, so their keys are left out here. This
 * also hides a second candidate, such as a name beside a title.
 */
const SKIPPED_FIELD_KEYS = new Set([
  ...TITLE_KEYS,
  ...URL_KEYS,
  'number',
  'body',
  'content',
  'description',
  'raw',
  'html',
]);
/**
 * "id" must be the whole key or follow an underscore or hyphen, so "user_id" matches and "userId"
 * does not. The other alternative may stand anywhere in the key.
 */
const IDENTIFIER_KEY = /(^|[_-])id$|[gu]uid/i;

/**
 * Booleans become words because describeRecord drops falsy values, and a plain false would be
 * lost. A bigint is written out directly, as a detour through number could change its digits. Text
 * over 80 characters is cut to 77 and an ellipsis.
 */
function fieldText(value: unknown): string | undefined {
  if (typeof value === 'boolean') return value ? 'yes' : 'no';
  const text =
    typeof value === 'bigint' ? String(value) : (asText(value)?.trim() ?? optionalNumber(value)?.toString());
  return text && text.length > 80 ? `${text.slice(0, 77)}…` : text;
}

/**
 * The number goes in front only when the record has a real title: number 12 and title "Fix login"
 * give "#12 Fix login". Fields keep the record's order and are cut to maxFields after the skipped
 * and empty ones are gone. A link must begin with http or https, else the next key is tried.
 */
function describeRecord(record: Fields, maxFields: number) {
  const number = optionalNumber(record.number);
  const isNumbered = number !== undefined && firstText(record, ['title']);
  const fields = Object.entries(record).flatMap(([key, field]) => {
    const value = !SKIPPED_FIELD_KEYS.has(key) && fieldText(field);
    return value ? [{ label: humanizeKey(key), value, mono: IDENTIFIER_KEY.test(key) }] : [];
  });
  return {
    title: isNumbered ? `#${number} ${record.title}` : firstText(record, TITLE_KEYS),
    url: URL_KEYS.map((key) => asText(record[key])).find((url) => url && /^https?:\/\//.test(url)),
    fields: fields.slice(0, maxFields),
  };
}

/**
 * The container's own total may exceed the list it holds: total_count 42 with one issue gives "42
 * issues · showing 1" as the subtitle. An empty list reads "No issues" whatever the total says. A
 * first element that is no object adds neither title nor fields.
 */
function summarizeMcpList(list: unknown[], noun: string, container: Fields = {}): McpSummary {
  if (list.length === 0) return { headline: `No ${noun}` };
  const total = optionalNumber(container.total_count) ?? optionalNumber(container.total) ?? list.length;
  const { title, url, fields } = describeRecord(isRecord(list[0]) ? list[0] : {}, 3);
  return {
    headline: `${total} ${noun}${title ? ` · first: ${title}` : ''}`,
    subtitle: total > list.length ? `${total} ${noun} · showing ${list.length}` : `${list.length} ${noun}`,
    url,
    fields,
  };
}

/** A list under an unknown key counts only in a small object; a larger one is a record that happens to hold one. */
function findList(record: Fields): { key: string; list: unknown[] } | undefined {
  const listsUnder = (keys: string[]) =>
    keys.flatMap((key) => {
      const list = record[key];
      return Array.isArray(list) ? [{ key, list }] : [];
    });
  // A known key wins even if its list is empty. Among unknown keys, considered up to three keys in
  // all, a filled list goes before an empty one.
  const keys = Object.keys(record);
  const others = keys.length <= 3 ? listsUnder(keys) : [];
  return listsUnder(LIST_KEYS)[0] ?? others.find(({ list }) => list.length > 0) ?? others[0];
}

/**
 * Removes one layer, and only when the wrapper is the sole key and holds an object or a list.
 * {"output": "text"} stays as it is.
 */
function unwrap(value: unknown): unknown {
  const [only, other] = isRecord(value) ? Object.entries(value) : [];
  if (!only || other || !WRAPPER_KEYS.includes(only[0])) return value;
  return isRecord(only[1]) || Array.isArray(only[1]) ? only[1] : value;
}

export function summarizeMcpData(result: unknown, action: string): McpSummary | undefined {
  const value = unwrap(result);
  if (Array.isArray(value)) return summarizeMcpList(value, 'results');
  if (!isRecord(value)) return undefined;
  const found = findList(value);
  if (found)
    return summarizeMcpList(found.list, GENERIC_LIST_KEYS.includes(found.key) ? 'results' : found.key, value);
  // A record with a link or fields but no title still gets a headline, made from the action.
  const { title, url, fields } = describeRecord(value, 4);
  return title || url || fields.length > 0
    ? { headline: title ?? `${action} succeeded`, url, fields }
    : undefined;
}
