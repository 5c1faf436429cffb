import { join } from 'node:path';
import { MEMORY_INDEX_FILE } from '@ostral/core/memory/memory-file';
import { getMemoryDir } from '../config/config-dir';
import { readTextIfAny } from '../files/read-text';

/** The engine shows the model this much of the index, in whole lines, and only warns it that there is more. */
const SHOWN_LINES = 200;
const SHOWN_CHARS = 25_000;
/**
 * Every chat has it, and would not start with a file that fills the model's window. Three bytes and more are a token in any
 * script, while a letter of Japanese is one by itself.
 */
const MAX_BYTES = 150_000;

/** What the engine leaves out: users write their terms and rules into the index, and new memories are entered at its end. */
export function getMemoryOverflowPrompt(): string {
  const path = join(getMemoryDir(), MEMORY_INDEX_FILE);
  const index = readTextIfAny(path);
  const firstLines = index.split('\n', SHOWN_LINES).join('\n');
  const shown = firstLines.slice(0, SHOWN_CHARS);
  if (shown === index) return '';
  const end = (shown === firstLines ? shown.length : shown.lastIndexOf('\n')) + 1;
  const rest = index.slice(end || SHOWN_CHARS);
  // Held back, a letter that is cut through leaves no other sign in its place.
  const told = new TextDecoder().decode(Buffer.from(rest).subarray(0, MAX_BYTES), { stream: true });
  return [
    `<memory_continued path="${path}">`,
    'You are shown only the beginning of this file elsewhere. It goes on as follows, and all of it holds. Where this breaks off, too, search the file for what bears on your task.',
    '',
    told,
    ...(told === rest ? [] : ['', '... (truncated)']),
    '</memory_continued>',
  ].join('\n');
}
