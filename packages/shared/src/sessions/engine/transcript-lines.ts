import { readFile } from 'node:fs/promises';
import { atomicWriteFile } from '../../files/atomic-write';

/** Buffers find a byte many times faster than a text. */
const LINE_FEED = 10;

export function* linesOf(contents: Buffer): Generator<Buffer> {
  for (let start = 0, end = 0; start < contents.length; start = end + 1) {
    end = contents.indexOf(LINE_FEED, start);
    if (end < 0) end = contents.length;
    yield contents.subarray(start, end);
  }
}

/** Line by line, since the pictures of a few weeks are too much for one text. */
export async function rewriteLines(path: string, rewrite: (lines: string[]) => string[]): Promise<void> {
  const lines = Array.from(linesOf(await readFile(path)), String);
  await atomicWriteFile(path, Buffer.concat(rewrite(lines).map((line) => Buffer.from(`${line}\n`))));
}
