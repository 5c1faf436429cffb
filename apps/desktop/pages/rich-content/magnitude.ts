const MAGNITUDES = [
  [1e9, 'B'],
  [1e6, 'M'],
  [1e3, 'K'],
] as const;

/** In what a large number is counted where there is little room, and the letter for that. */
export function magnitudeOf(value: number): (typeof MAGNITUDES)[number] | undefined {
  return MAGNITUDES.find(([size]) => Math.abs(value) >= size);
}
