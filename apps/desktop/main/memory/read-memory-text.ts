import { readFileSync } from 'node:fs';
import { decodeText } from '@ostral/core/files/decode-text';

/** In whichever encoding a program has saved it. Where that cannot be told, an edit would lose its letters. */
export function readMemoryText(path: string): string {
  const text = decodeText(readFileSync(path));
  if (text === undefined) throw new Error(`Not a text: ${path}`);
  return text;
}
