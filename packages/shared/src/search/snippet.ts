/*
 * Cuts the excerpt that a search hit shows, finding its place with the same kind of pattern as the
 * search.
 */
import { stripMarkdown } from '@ostral/core/markdown/strip-markdown';
import { typedPattern } from '@ostral/core/text/typed-pattern';

const SNIPPET_RADIUS = 50;

/** The text around the earliest of the `terms`, in any case, on one line. */
export function extractSnippet(text: string, terms: Iterable<string>): string | undefined {
  const [first] = [...terms]
    .map((term) => new RegExp(typedPattern(term), 'i').exec(text))
    .filter((match) => match !== null)
    .sort((a, b) => a.index - b.index);
  if (!text || !first) return undefined;
  // A nine-letter match at 120 gives the range 70 to 179; near the start of a text it begins at 0.
  const start = Math.max(0, first.index - SNIPPET_RADIUS);
  const end = first.index + first[0].length + SNIPPET_RADIUS;
  const excerpt = stripMarkdown(text.slice(start, end));
  return `${start > 0 ? '...' : ''}${excerpt}${end < text.length ? '...' : ''}`;
}
