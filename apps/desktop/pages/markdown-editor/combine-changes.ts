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

const areInOnePlace = (one: Change, other: Change) => one.start === other.start && one.end === other.end;
const isSame = (one: Change, other: Change) =>
  areInOnePlace(one, other) && one.pieces.join('') === other.pieces.join('');
/** Two lines can be added in one place. Two words, as "400" and "500", would make a third. */
const makeOne = (one: Change, other: Change) =>
  areInOnePlace(one, other) && !one.pieces.includes('\n') && !other.pieces.includes('\n');

/**
 * Makes the changes that turned `before` into `typed` also in `revised`, each a text in pieces such as words or lines. One
 * that both have made is made once. Where they have changed the same pieces otherwise, the typed ones stand, and `clash` is
 * true.
 */
export function combineChanges(
  before: string[],
  typed: string[],
  revised: string[],
  areWords = false,
): { pieces: string[]; clash: boolean } {
  const own = listChanges(before, typed);
  const revisions = listChanges(before, revised).filter(
    (revision) => !own.some((change) => isSame(change, revision)),
  );
  const others = revisions.filter(
    (revision) =>
      !own.some(
        (change) =>
          (revision.start < change.end && change.start < revision.end) ||
          (areWords && makeOne(change, revision)),
      ),
  );
  let at = 0;
  const combined: string[] = [];
  for (const { start, end, pieces } of [...own, ...others].sort(
    (a, b) => a.start - b.start || a.end - b.end,
  )) {
    combined.push(...before.slice(at, start), ...pieces);
    at = end;
  }
  return { pieces: [...combined, ...before.slice(at)], clash: others.length < revisions.length };
}
