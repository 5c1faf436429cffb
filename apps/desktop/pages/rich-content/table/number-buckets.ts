import { currencySign } from '@ostral/core/tables/cell-format';
import type { DataTableColumn } from '@ostral/core/tables/data-table-spec';
import { magnitudeOf } from '../magnitude';

type Unit = Pick<DataTableColumn, 'type' | 'currency' | 'hasYears'>;

/** Drops the noise of binary arithmetic, by which 0.3 / 0.1 falls short of 3. */
function exact(value: number): number {
  return Number(value.toPrecision(14));
}

/** Heckbert's rule for graph labels: 1, 2, 5 or 10 times a power of ten. */
function niceNumber(value: number, rounded: boolean): number {
  const power = 10 ** Math.floor(Math.log10(value));
  const fraction = exact(value / power);
  const fits = rounded
    ? [fraction < 1.5, fraction < 3, fraction < 7]
    : [fraction <= 1, fraction <= 2, fraction <= 5];
  return exact(([1, 2, 5][fits.indexOf(true)] ?? 10) * power);
}

/** The distinct round widths that cut a range into a few, up to many, buckets. */
export function bucketWidths(range: number): number[] {
  return [...new Set([3, 5, 8, 15].map((ticks) => niceNumber(niceNumber(range, false) / (ticks - 1), true)))];
}

/** Writes a multiple of `width` so that it cannot be taken for its neighbour. */
function formatBound(value: number, width: number): string {
  const [size, suffix] = magnitudeOf(value) ?? [];
  if (size && Number.isInteger(exact((value / size) * 10)))
    return `${exact(value / size).toLocaleString()}${suffix}`;
  const places = Math.min(20, Math.max(0, -Math.floor(Math.log10(width))));
  return value.toLocaleString(undefined, { minimumFractionDigits: places, maximumFractionDigits: places });
}

function withUnit(
  { type, currency }: Unit,
  value: number,
  format: (shown: number, scale: number) => string,
): string {
  if (type === 'percent') return `${format(exact(value * 100), 100)}%`;
  return `${type === 'currency' ? currencySign(currency) : ''}${format(value, 1)}`;
}

export function formatBucketWidth(width: number, unit: Unit): string {
  return withUnit(unit, width, (shown) => formatBound(shown, shown >= 1 ? 1 : Math.min(shown, 0.01)));
}

/** The bounds of the bucket that holds `value`, such as "$1K–$1.5K". */
export function formatBucket(value: number, width: number, unit: Unit): string {
  const index = Math.floor(exact(value / width));
  return [index, index + 1]
    .map((step) =>
      withUnit(unit, exact(step * width), (shown, scale) =>
        unit.hasYears ? String(shown) : formatBound(shown, exact(width * scale)),
      ),
    )
    .join('–');
}
