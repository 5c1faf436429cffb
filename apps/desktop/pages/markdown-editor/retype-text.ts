import { findLines, wordsOf } from '../ui/find-lines';
import { combineChanges } from './combine-changes';

const gapOf = (line?: string) => /\n+$/.exec(line ?? '')?.[0] ?? '';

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
  const { places } = findLines(old, now);
  const { places: origins } = findLines(own, old);
  const kept = new Set(origins.values());
  const found = new Set(places.values());
  const added = now.filter((_, to) => !found.has(to));
  /** Below each, and above them all, with the typed ones that follow it. */
  const lines = ['', ...now].map((line) => [line]);
  for (const [from, to] of places) if (!kept.has(from)) lines[to + 1]?.splice(0);
  let above = lines[0];
  for (const [index, line] of own.entries()) {
    const from = origins.get(index) ?? -1;
    const to = places.get(from);
    if (to !== undefined) {
      above = lines[to + 1];
      above?.splice(0, 1, retypeLine(old[from] ?? '', line, now[to] ?? ''));
    } else if (line.trim() !== old[from]?.trim() && !added.includes(line)) above?.push(line);
  }
  // The last row of a table is not the last where others have been added to it, which an empty line would part from it.
  for (const [from, to] of places) {
    const last = lines[to + 1]?.pop();
    if (last === undefined) continue;
    const isAsBefore = gapOf(last) === gapOf(old[from]);
    lines[to + 1]?.push(isAsBefore ? last.replace(/\n+$/, gapOf(now[to])) : last);
  }
  const retyped = lines.flat().join('');
  return retyped.endsWith(gap) ? retyped.slice(0, -gap.length) : retyped;
}
