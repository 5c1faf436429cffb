import { diffArrays } from 'diff';

/** `text` stands in place of the pieces from `start` to `end`. */
interface Change {
  start: number;
  end: number;
  text: string;
}

function listChanges(before: string[], after: string[]): Change[] {
  const changes: Change[] = [];
  let at = 0;
  for (const { value, added, removed } of diffArrays(before, after)) {
    const last = changes.at(-1);
    const text = added ? value.join('') : '';
    // What replaces pieces follows them.
    if (added && last?.end === at) last.text = text;
    else if (added || removed) changes.push({ start: at, end: at + (added ? 0 : value.length), text });
    if (!added) at += value.length;
  }
  return changes;
}

/**
 * Makes the changes that turned `before` into `typed` also in `revised`, each a text in pieces such as words or lines. One
 * that both have made is made once. Where both have changed the same pieces, the typed ones stand, and `clash` is true.
 */
export function combineChanges(
  before: string[],
  typed: string[],
  revised: string[],
): { text: string; clash: boolean } {
  const own = listChanges(before, typed);
  const revisions = listChanges(before, revised).filter(
    (revision) =>
      !own.some(
        ({ start, end, text }) => start === revision.start && end === revision.end && text === revision.text,
      ),
  );
  const others = revisions.filter(
    ({ start, end }) => !own.some((change) => start < change.end && change.start < end),
  );
  let at = 0;
  let text = '';
  for (const change of [...own, ...others].sort((a, b) => a.start - b.start || a.end - b.end)) {
    text += before.slice(at, change.start).join('') + change.text;
    at = change.end;
  }
  return { text: text + before.slice(at).join(''), clash: others.length < revisions.length };
}
