import { MARK, ONE_KEY } from './typed-pattern';

const KEYS = new Map(ONE_KEY.flatMap(([key = '', ...signs]) => signs.map((sign) => [sign, key])));
const SIGNS = new RegExp(`[${[...KEYS.keys()].join('')}]`, 'g');
const MARKS = new RegExp(MARK, 'g');

/** For comparing names with what somebody types, who may leave out the accent of "é" and has another sign in "Anna’s". */
export function searchKey(text: string): string {
  return text
    .normalize('NFD')
    .replace(MARKS, '')
    .normalize('NFC')
    .toLowerCase()
    .replace(SIGNS, (sign) => KEYS.get(sign) ?? sign);
}
