import type { ChartSpec } from '@ostral/core/charts/chart-spec';

/** In a chat, in pixels. */
const AXIS_WIDTH = 700;
const LETTER_WIDTH = 6.5;
const LINE_HEIGHT = 14;
const MAX_UPRIGHT_LENGTH = 120;
const MAX_NAMED_BARS = 45;

const longestOf = (texts: string[]) => Math.max(0, ...texts.map(({ length }) => length)) * LETTER_WIDTH;

/**
 * The library leaves out names for which there is no room on one line. Of days and years, the others tell them, but each
 * person has their own: names break their lines, or stand upright where a word is too long for that.
 */
export function nameEachBar({ type, xAxis, data }: ChartSpec, tick: object) {
  const names = data.map((row) => String(row[xAxis.key] ?? ''));
  if (type !== 'bar' || names.length > MAX_NAMED_BARS || names.every((name) => /^\d/.test(name))) return {};
  const longest = longestOf(names);
  const longestWord = longestOf(names.flatMap((name) => name.split(' ')));
  const room = AXIS_WIDTH / names.length;
  const isUpright = longestWord > room;
  const width = isUpright ? MAX_UPRIGHT_LENGTH : room;
  const height = isUpright
    ? Math.max(longestWord, Math.min(longest, width))
    : Math.ceil(longest / room) * LINE_HEIGHT;
  return {
    interval: 0,
    tick: { ...tick, width },
    height: height + LINE_HEIGHT,
    ...(isUpright && { angle: -90, textAnchor: 'end' as const }),
  };
}
