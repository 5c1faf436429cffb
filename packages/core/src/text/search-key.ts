import { ONE_KEY } from './typed-pattern';

const KEYS = new Map(ONE_KEY.flatMap(([key = '', ...signs]) => signs.map((sign) => [sign, key])));
const SIGNS = new RegExp(`[${[...KEYS.keys()].join('')}]`, 'g');

/** For comparing names: a Mac may store "é" as two characters, and "Anna’s" with a sign, where a keyboard types another. */
export function searchKey(text: string): string {
  return text
    .normalize('NFC')
    .toLowerCase()
    .replace(SIGNS, (sign) => KEYS.get(sign) ?? sign);
}
