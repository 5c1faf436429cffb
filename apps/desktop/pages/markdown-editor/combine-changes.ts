import { diffArrays } from 'diff';

/** `pieces` stand in place of those from `start` to `end`. */
interface Change {
  start: number;
  end: number;
  pieces: string[];
}

export function listChanges(before: string[], after: string[]): Change[] {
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

const isSame = (one: Change, other: Change) =>
  one.start === other.start && one.end === other.end && one.pieces.join('') === other.pieces.join('');

/**
 * Makes the changes that turned `before` into `typed` also in `revised`, each a text in pieces such as words or lines. One
 * that both have made is made once. Where they have changed the same pieces otherwise, the typed ones stand, and `clash` is
 * true.
 */
export function combineChanges(
  before: string[],
  typed: string[],
  revised: string[],
): { pieces: string[]; clash: boolean } {
  const own = listChanges(before, typed);
  const revisions = listChanges(before, revised).filter(
    (revision) => !own.some((change) => isSame(change, revision)),
  );
  const others = revisions.filter(
    ({ start, end }) => !own.some((change) => start < change.end && change.start < end),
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
