import { escapePattern } from './escape-pattern';

/** Each row has one key on a keyboard, its first sign: who looks for "4’711" or "−45" types "4'711" and "-45". */
export const ONE_KEY = ["'’‘ʼ", '"“”„', '-−–‑‐'];

/** What stands on a letter: accents, the vowel points of Hebrew and Arabic, and the line that makes an Arabic word longer. */
export const MARK =
  '[\u0300-\u036f\u0591-\u05bd\u05bf\u05c1\u05c2\u05c4\u05c5\u05c7\u0640\u064b-\u065f\u0670]';

/** Those that are one character with their mark, by the bare letter: "é" and "ê" are found under "e". */
const MARKED = new Map<string, string>();
for (let code = 0xc0; code < 0x2000; code++) {
  const sign = String.fromCharCode(code);
  const [letter = '', mark] = sign.normalize('NFD');
  if (mark) MARKED.set(letter, (MARKED.get(letter) ?? '') + sign);
}

/** For a text that somebody types to find it, within a regular expression. Its letters are found with marks, too. */
export function typedPattern(text: string): string {
  return Array.from(text, (sign) => {
    const marked = MARKED.get(sign);
    const signs = ONE_KEY.find((row) => row.includes(sign)) ?? (marked && sign + marked);
    return `${signs ? `[${signs}]` : escapePattern(sign)}${MARK}*`;
  }).join('');
}
