/** The ids of posts and orders can be longer than a number holds exactly. Here they are big integers. */

const TOKEN = /"(?:[^"\\]|\\.)*"|-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/g;
const LONG_INTEGER = /^-?\d{16,}$/;
/** Marks the text that stands for a big integer while the rest is parsed or written. */
const MARK = '\u{f0000}';
const MARKED = /^\u{f0000}-?\d+$/u;

/** Throws like `JSON.parse`. */
export function parseExactJson(text: string): unknown {
  if (!/\d{16}/.test(text)) return JSON.parse(text);
  const marked = text.replace(TOKEN, (token) =>
    LONG_INTEGER.test(token) && !Number.isSafeInteger(Number(token)) ? `"${MARK}${token}"` : token,
  );
  return JSON.parse(marked, (_key, value) =>
    typeof value === 'string' && MARKED.test(value) ? BigInt(value.slice(MARK.length)) : value,
  );
}

export function tryParseExactJson(text: string): unknown {
  try {
    return parseExactJson(text);
  } catch {
    return undefined;
  }
}

export function formatExactJson(value: unknown): string {
  const marked = JSON.stringify(
    value,
    (_key, member) => (typeof member === 'bigint' ? `${MARK}${member}` : member),
    2,
  );
  return marked.replaceAll(new RegExp(`"${MARK}(-?\\d+)"`, 'gu'), '$1');
}
