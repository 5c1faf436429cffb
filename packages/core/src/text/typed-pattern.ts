import { escapePattern } from './escape-pattern';

/** Each row has one key on a keyboard, its first sign: who looks for "4’711" or "−45" types "4'711" and "-45". */
export const ONE_KEY = ["'’‘ʼ", '"“”„', '-−–‑‐'];

/** For a text that somebody types to find it, within a regular expression. */
export function typedPattern(text: string): string {
  return Array.from(text, (sign) => {
    const signs = ONE_KEY.find((row) => row.includes(sign));
    return signs ? `[${signs}]` : escapePattern(sign);
  }).join('');
}
