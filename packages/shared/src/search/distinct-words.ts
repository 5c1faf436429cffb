import { setImmediate as nextTask } from 'node:timers/promises';

/** In characters. Each takes a few milliseconds. */
const PIECE_LENGTH = 100_000;
const NO_WORD = /[\s!-/:-@[-`{-~]+/;

/** Each word of a text once, in lower case. Other work goes on before each piece of the text. */
export async function distinctWords(text: string): Promise<string> {
  const words = new Set<string>();
  for (let start = 0, end = 0; start < text.length; start = end) {
    await nextTask();
    end = text.indexOf(' ', start + PIECE_LENGTH);
    if (end < 0) end = text.length;
    for (const word of text.slice(start, end).toLowerCase().split(NO_WORD)) words.add(word);
  }
  return [...words].join(' ');
}
