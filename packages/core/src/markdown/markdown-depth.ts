const TOO_DEEP = /^(?:[ \t]*(?:>|(?:[-*+]|\d{1,9}[.)])(?=[ \t]))){100}(?![-* \t]*$)/m;

/**
 * Quotes and lists, one inside the other on a single line. Nobody writes so many, and the parser would take a minute, or
 * overflow its stack. A rule can look like that too.
 */
export function isTooDeep(markdown: string): boolean {
  return TOO_DEEP.test(markdown);
}
