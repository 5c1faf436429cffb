import { CFB } from '@e965/xlsx';
import { TEXT_ONLY_NOTE } from './left-out';

const HEADER_BYTES = 8;
const CONTAINER_VERSION = 0xf;
/** It holds the template's prompts, such as "Click to edit Master title style". */
const MAIN_MASTER = 0x03f8;
const TEXT_ENCODINGS = new Map<number, BufferEncoding>([
  [0x0fa0, 'utf16le'],
  [0x0fa8, 'latin1'],
]);

/** The stream is a tree of records, each headed by its version, type and length. */
function* textAtoms(stream: Buffer): Generator<string> {
  for (let at = 0; at + HEADER_BYTES <= stream.length; ) {
    const isContainer = (stream.readUInt8(at) & 0xf) === CONTAINER_VERSION;
    const type = stream.readUInt16LE(at + 2);
    const body = at + HEADER_BYTES;
    const end = body + stream.readUInt32LE(at + 4);
    const encoding = TEXT_ENCODINGS.get(type);
    if (encoding) yield stream.toString(encoding, body, end);
    at = isContainer && type !== MAIN_MASTER ? body : end;
  }
}

export function pptToMarkdown(bytes: Buffer): string {
  const stream: { content: ArrayLike<number> } | null = CFB.find(
    CFB.read(bytes, { type: 'buffer' }),
    'PowerPoint Document',
  );
  if (!stream) throw new Error('The file holds no presentation');
  const texts = [...textAtoms(Buffer.from(stream.content))].flatMap(
    (text) => text.replace(/[\r\v]/g, '\n').trim() || [],
  );
  return texts.length > 0 ? [TEXT_ONLY_NOTE, ...texts].join('\n\n') : '';
}
