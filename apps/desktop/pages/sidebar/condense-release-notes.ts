const FALLBACK_LENGTH = 500;
const COMMIT_HASHES = /[ \t]*\((?:[0-9a-f]{7,10}(?:,\s*)?)+\)/g;

/** A heading of its own names a highlighted feature. Null for the sections that the card leaves out. */
function rankOf(heading: string): number | null {
  if (/^## (removed|stats)\b/i.test(heading)) return null;
  if (/^## (bug ?)?fixes\b/i.test(heading)) return 2;
  return /^## improvements\b/i.test(heading) ? 1 : 0;
}

/** Release notes for a small card: features first, then improvements, then fixes, without commit hashes. */
export function condenseReleaseNotes(notes: string): string {
  const parts = notes
    .split(/^(?=## )/m)
    .flatMap((section) => {
      const [heading = ''] = /^## .*/.exec(section) ?? [];
      const body = section.slice(heading.length).trim();
      const rank = rankOf(heading);
      return body && rank !== null ? { rank, heading, body } : [];
    })
    .sort((a, b) => a.rank - b.rank)
    .flatMap(({ heading, body }) => (heading ? [heading, body] : [body]));
  return parts.length > 0
    ? parts.join('\n\n').replace(COMMIT_HASHES, '')
    : notes.slice(0, FALLBACK_LENGTH).trim();
}
