import { join } from 'node:path';
import { MEMORY_INDEX_FILE } from '@ostral/core/memory/memory-file';
import { getMemoryDir } from '../config/config-dir';
import { readTextIfAny } from '../files/read-text';

/** The engine shows the model no further lines of the index, and only warns it that there are more. */
const SHOWN_LINES = 200;
/** Nor does it show more than this, which every request of every chat carries. */
const MAX_CHARS = 25_000;

/** The lines that the engine leaves out, as far as there is room: new memories are entered at the end of the index. */
export function getMemoryOverflowPrompt(): string {
  const path = join(getMemoryDir(), MEMORY_INDEX_FILE);
  const index = readTextIfAny(path);
  const shown = index.split('\n', SHOWN_LINES).join('\n');
  if (shown === index && index.length <= MAX_CHARS) return '';
  const told = index.slice(shown.length, MAX_CHARS).toWellFormed().trim();
  return [
    `<memory_continued path="${path}">`,
    'You are shown only the beginning of this file elsewhere, and all of it holds.',
    told && `It goes on as follows:\n\n${told}`,
    index.length > MAX_CHARS && '\nThere is still more in it: search it for what bears on your task.',
    '</memory_continued>',
  ]
    .filter(Boolean)
    .join('\n');
}
