import { firstNonBlankString, optionalNumber } from '@ostral/core/json/loose-values';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { isLikelyHttpUrl } from '@ostral/core/work-results/work-result';

// A reply comes from an outside service: a field of the wrong type counts as absent.

export type Fields = Record<string, unknown>;

/** Only web addresses: a reply must not be able to name a local file or another program. */
export function firstUrl(...values: unknown[]): string | undefined {
  return values.map(trimmedText).find((text) => text && isLikelyHttpUrl(text));
}

export function joinParts(parts: (string | undefined)[], separator = ' · '): string {
  return parts.filter(Boolean).join(separator);
}

/** Such as "1,200 results". */
export function withUnit(value: unknown, unit: string): string | undefined {
  return optionalNumber(value)?.toLocaleString().concat(' ', unit);
}

export function formatMoney(amount: unknown, currency: unknown): string | undefined {
  const code = firstNonBlankString(currency) ?? '';
  const style = /^[a-z]{3}$/i.test(code) ? ({ style: 'currency', currency: code } as const) : {};
  return optionalNumber(amount)?.toLocaleString(undefined, {
    ...style,
    trailingZeroDisplay: 'stripIfInteger',
  });
}
