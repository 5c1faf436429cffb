import { diffArrays } from 'diff';

/** `pieces` stand in place of those from `start` to `end`. */
interface Change {
  start: number;
  end: number;
  pieces: string[];
}

function listChanges(before: string[], after: string[]): Change[] {
  const changes: Change[] = [];
  let at = 0;
  for (const { value, added, removed } of diffArrays(before, after)) {
    const last = changes.at(-1);
    const pieces = added ? value : [];
    // What replaces pieces follows them.
    if (added && last?.end === at) last.pieces = pieces;
    else if (added || removed) changes.push({ start: at, end: at + (added ? 0 : value.length), pieces });
    if (!added) at += value.length;
  }
  return changes;
}

/** Whether `part` stands in `whole`, in one go. */
export function holds(whole: string[], part: string[]): boolean {
  const textOf = (pieces: string[]) => ['', ...pieces, ''].join('\0');
  return textOf(whole).includes(textOf(part));
}

/** Whether `other` is the same change, or adds that and more. */
const isPartOf = (change: Change, other: Change) =>
  change.start === other.start &&
  change.end === other.end &&
  holds(other.pieces, change.pieces) &&
  (change.start === change.end || change.pieces.length === other.pieces.length);

/**
 * Makes the changes that turned `before` into `typed` also in `revised`, each a text in pieces such as words or lines. What
 * both have changed alike is changed once. Where they have changed the same pieces otherwise, the typed ones stand, and
 * `clash` is true.
 */
export function combineChanges(
  before: string[],
  typed: string[],
  revised: string[],
): { text: string; clash: boolean } {
  const typedChanges = listChanges(before, typed);
  const revisions = listChanges(before, revised).filter(
    (revision) => !typedChanges.some((change) => isPartOf(revision, change)),
  );
  const own = typedChanges.filter((change) => !revisions.some((revision) => isPartOf(change, revision)));
  const others = revisions.filter(
    ({ start, end }) => !own.some((change) => start < change.end && change.start < end),
  );
  let at = 0;
  let text = '';
  for (const { start, end, pieces } of [...own, ...others].sort(
    (a, b) => a.start - b.start || a.end - b.end,
  )) {
    text += [...before.slice(at, start), ...pieces].join('');
    at = end;
  }
  return { text: text + before.slice(at).join(''), clash: others.length < revisions.length };
}
