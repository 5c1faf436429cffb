// Each marker starts at a line feed, so a body is never cut at its first line. The white space after that line feed
// stays within the line: what goes before is trimmed anyway, and a long run of blank lines would be scanned over and
// over.
const QUOTE_MARKERS = [
  // "On 3 May 2026 at 09:00, Ada wrote:", which mail clients may wrap
  /\n[^\S\n]*On [^\n]*\d{4}[\s\S]{0,200}?wrote:\s*\n/,
  /\n[^\S\n]*_{3,}\s*\n/,
  /\nFrom:\s[^\n]+(?:\n[^\n]*){0,3}\nSent:\s[^\n]*\d{4}/,
  /\n-{3,}\s*Original Message\s*-{3,}/i,
];

/** A mail's own text, without the earlier mail that it quotes. */
export function stripQuotedReply(body: string): string {
  const starts = QUOTE_MARKERS.map((marker) => body.search(marker)).filter((start) => start >= 0);
  return body.slice(0, Math.min(body.length, ...starts)).trim();
}
