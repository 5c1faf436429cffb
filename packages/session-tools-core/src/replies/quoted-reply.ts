// Each marker starts at a line feed, so a body is never cut at its first line. The white space after that line feed
// stays within the line: what goes before is trimmed anyway, and a long run of blank lines would be scanned over and
// over.
const QUOTE_MARKERS = [
  // "On 3 May 2026 at 09:00, Ada wrote:", which mail clients may wrap
  /\n[^\S\n]*On [^\n]*\d{4}[\s\S]{0,200}?wrote:\s*\n/,
  /(?:\n[^\S\n]*_{3,}\s*)?\nFrom:\s[^\n]+(?:\n[^\n]*){0,3}\nSent:\s[^\n]*\d{4}/,
  /\n-{3,}\s*Original Message\s*-{3,}/i,
];

const isQuoted = (line = '') => /^\s*>/.test(line);

/**
 * A mail without the earlier one that it ends with. If that has no signs before its lines, "…" stands for it: the sender may
 * have written between them.
 */
export function stripQuotedReply(body: string): string {
  const [quote] = QUOTE_MARKERS.map((marker) => marker.exec(body))
    .filter((found) => found !== null)
    .toSorted((one, other) => one.index - other.index);
  if (!quote) return body.trim();
  const own = body.slice(0, quote.index).trim();
  const rest = body.slice(quote.index + quote[0].length).split('\n');
  const lines = rest.filter((line) => line.trim());
  if (lines.every(isQuoted)) return own;
  return isQuoted(lines[0]) ? body.trim() : `${own}\n…`;
}
