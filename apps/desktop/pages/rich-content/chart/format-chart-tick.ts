import { PERCENT_UNIT } from '@ostral/core/charts/chart-spec';

const MAGNITUDES = [
  [1e9, 'B'],
  [1e6, 'M'],
  [1e3, 'K'],
] as const;

export function formatPercentage(fraction: number): string {
  return `${Number((fraction * 100).toPrecision(3))}%`;
}

/** Shortens numbers. A text is a category, such as "2024" or "2024-03", and stays as it is. */
export function formatChartTick(value: unknown, unit?: string): string {
  if (typeof value !== 'number') return String(value);
  if (unit === PERCENT_UNIT) return formatPercentage(value);
  const magnitude = MAGNITUDES.find(([size]) => Math.abs(value) >= size);
  return magnitude ? `${Number((value / magnitude[0]).toPrecision(3))}${magnitude[1]}` : String(value);
}
