import { matchPlaces } from '../markdown-editor/match-places';

function countShared(one: string, other: string): number {
  let count = 0;
  while (count < one.length && one[count] === other[count]) count += 1;
  return count;
}

const backwards = (text: string) => text.split('').reverse().join('');

/** Makes the change in `revised` that turned `before` into `typed`. */
export function retype(before: string, typed: string, revised: string): string {
  const start = countShared(before, typed);
  const kept = countShared(backwards(before.slice(start)), backwards(typed.slice(start)));
  const findPlace = matchPlaces(before, revised);
  return (
    revised.slice(0, findPlace(start)) +
    typed.slice(start, typed.length - kept) +
    revised.slice(findPlace(before.length - kept))
  );
}
