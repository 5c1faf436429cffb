import { PERCENT_UNIT } from '@ostral/core/charts/chart-spec';
import { magnitudeOf } from '../magnitude';

export function formatPercentage(fraction: number): string {
  return `${Number((fraction * 100).toPrecision(3))}%`;
}

/** Shortens numbers. A text is a category, such as "2024" or "2024-03", and stays as it is. */
export function formatChartTick(value: unknown, unit?: string): string {
  if (typeof value !== 'number') return String(value);
  if (unit === PERCENT_UNIT) return formatPercentage(value);
  const magnitude = magnitudeOf(value);
  return magnitude ? `${Number((value / magnitude[0]).toPrecision(3))}${magnitude[1]}` : String(value);
}
