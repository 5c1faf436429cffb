import { type ChangeObject, diffWordsWithSpace } from 'diff';
import { matchPlaces } from '../markdown-editor/match-places';

const keptLength = (part?: ChangeObject<string>) =>
  part && !part.added && !part.removed ? part.value.length : 0;

/** Makes the change in `revised` that turned `before` into `typed`. By whole words, so that no sum is half of one and half of another. */
export function retype(before: string, typed: string, revised: string): string {
  const [first, ...others] = diffWordsWithSpace(before, typed);
  const start = keptLength(first);
  const end = keptLength(others.at(-1));
  const findPlace = matchPlaces(before, revised);
  return (
    revised.slice(0, findPlace(start)) +
    typed.slice(start, typed.length - end) +
    revised.slice(findPlace(before.length - end))
  );
}
