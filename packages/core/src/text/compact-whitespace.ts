/** The text on one line, with single spaces between its words and none around them. */
export function compactWhitespace(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}
