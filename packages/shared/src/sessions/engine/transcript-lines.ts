import { createReadStream } from 'node:fs';
import { atomicWriteFile } from '../../files/atomic-write';

/** Buffers find a byte many times faster than a text. */
const LINE_FEED = 10;
const CHUNK_BYTES = 1024 * 1024;

/** One after the other: the pictures and documents that an agent has read in a few weeks are too much for the memory. */
export async function* linesOf(path: string, start = 0): AsyncGenerator<Buffer> {
  let begun: Buffer[] = [];
  const chunks: AsyncIterable<Buffer> = createReadStream(path, { start, highWaterMark: CHUNK_BYTES });
  for await (const chunk of chunks) {
    let from = 0;
    for (let end = chunk.indexOf(LINE_FEED); end >= 0; end = chunk.indexOf(LINE_FEED, from)) {
      yield Buffer.concat([...begun, chunk.subarray(from, end)]);
      begun = [];
      from = end + 1;
    }
    begun.push(chunk.subarray(from));
  }
  const last = Buffer.concat(begun);
  if (last.length > 0) yield last;
}

export async function rewriteLines(path: string, rewrite: (line: string) => string): Promise<void> {
  async function* rewritten() {
    for await (const line of linesOf(path)) yield `${rewrite(line.toString())}\n`;
  }
  await atomicWriteFile(path, rewritten());
}
