import { findLines, wordsOf } from '../ui/find-lines';
import { combineChanges } from './combine-changes';

interface Line {
  text: string;
  /** Added by the user. */
  isOwn?: boolean;
}

const gapOf = (line?: string) => /\n+$/.exec(line ?? '')?.[0] ?? '';

/**
 * Each line with the nearest one above that is in all texts. What two add in one place is the same, and not what they add for
 * two classes or clients.
 */
function listPlaces(lines: string[], sources: Map<number, number>, isInAll: (from: number) => boolean) {
  let above = -1;
  return lines.map((line, index) => {
    const place = `${above} ${line}`;
    const from = sources.get(index) ?? -1;
    if (isInAll(from)) above = from;
    return place;
  });
}

/**
 * Makes the changes that turned `before` into `typed` also in `revised`, in each line for itself and piece by piece, which
 * are its words. One in which both have changed the same piece stands as it was typed.
 */
export function retypeText(before: string, typed: string, revised: string, piecesOf = wordsOf): string {
  function retypeLine(old: string, line: string, now: string): string {
    const { pieces, clash } = combineChanges(piecesOf(old), piecesOf(line), piecesOf(now), true);
    return clash ? line : pieces.join('');
  }
  if (revised === before) return typed;
  const [gap = '\n'] = /\n+(?=.*$)/.exec(revised.trimEnd()) ?? [];
  /** Each with the empty lines below it. The last one may get another below it. */
  const [old = [], own = [], now = []] = [before, typed, revised].map(
    (each): string[] => `${each}${gap}`.match(/[^\n]*\n+/g) ?? [],
  );
  const { places, isInOrder } = findLines(old, now);
  const { places: origins, isInOrder: isTypedInOrder } = findLines(own, old);
  /** Nothing where the user has deleted one. */
  const theirs: (Line | undefined)[] = now.map((text) => ({ text }));
  const kept = new Set(origins.values());
  const sources = new Map([...places].map(([from, to]) => [to, from]));
  const [ownPlaces = [], theirPlaces = []] = [[own, origins] as const, [now, sources] as const].map(
    ([all, found]) => listPlaces(all, found, (from) => kept.has(from) && places.has(from)),
  );
  const added = theirPlaces.filter((_, to) => !sources.has(to));
  for (const [from, to] of places) if (!kept.has(from)) theirs[to] = undefined;
  /** Those of `theirs`, as far as they are there. */
  const mine = own.map((line, index): Line | undefined => {
    const from = origins.get(index) ?? -1;
    const to = places.get(from) ?? -1;
    const both = theirs[to];
    if (both) both.text = retypeLine(old[from] ?? '', line, now[to] ?? '');
    else if (line.trim() !== old[from]?.trim() && !added.includes(ownPlaces[index] ?? ''))
      return { text: line, isOwn: true };
    return both;
  });

  // Whoever has put the lines into another order has theirs, and the lines of the other come below the same ones.
  const [ordered, others] = isTypedInOrder || !isInOrder ? [theirs, mine] : [mine, theirs];
  const lines = ordered.flatMap((line) => line ?? []);
  let above = -1;
  for (const line of others) {
    const place = line ? lines.indexOf(line) : above;
    if (line && place < 0) lines.splice(++above, 0, line);
    else above = place;
  }
  // The last row of a table is not the last where others have been added to it, which an empty line would part from it.
  for (const [from, to] of places) {
    let last = theirs[to];
    if (!last) continue;
    for (let below = lines.indexOf(last) + 1; lines[below]?.isOwn; below++) last = lines[below] ?? last;
    if (gapOf(last.text) === gapOf(old[from])) last.text = last.text.replace(/\n+$/, gapOf(now[to]));
  }
  const retyped = lines.map(({ text }) => text).join('');
  return retyped.endsWith(gap) ? retyped.slice(0, -gap.length) : retyped;
}
