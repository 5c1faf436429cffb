/*
 * Reads a PNG as a sequence of chunks and builds single chunks to put into one. The walk is lazy,
 * so a caller may already have used the first chunks when a later one throws.
 */
import { crc32 } from 'node:zlib';

export const PNG_SIGNATURE = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);

const HEADER_SIZE = 8;
const CRC_SIZE = 4;

interface PngChunk {
  type: string;
  data: Buffer;
  offset: number;
  totalSize: number;
}

/** The chunks up to and including "IEND". Throws on reaching damage; checksums are not verified. */
export function* walkChunks(png: Buffer): Generator<PngChunk> {
  if (!png.subarray(0, PNG_SIGNATURE.length).equals(PNG_SIGNATURE)) {
    throw new Error('Not a valid PNG file (signature mismatch)');
  }
  let offset = PNG_SIGNATURE.length;
  while (offset < png.length) {
    const dataStart = offset + HEADER_SIZE;
    if (dataStart > png.length) throw new Error('Truncated PNG: incomplete chunk header');
    // The length counts the data alone. A chunk at offset 8 with 13 bytes of data has them from 16
    // to 29 and ends at 33, so its total size is 25.
    const dataEnd = dataStart + png.readUInt32BE(offset);
    const end = dataEnd + CRC_SIZE;
    if (end > png.length) throw new Error('Truncated PNG: chunk extends past end of file');

    const type = png.toString('latin1', offset + 4, dataStart);
    yield { type, data: png.subarray(dataStart, dataEnd), offset, totalSize: end - offset };
    if (type === 'IEND') return;
    offset = end;
  }
}

function uint32(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32BE(value);
  return bytes;
}

export function buildChunk(type: string, data: Buffer): Buffer {
  if (type.length !== 4) throw new Error(`Chunk type must be exactly 4 ASCII bytes, got '${type}'`);
  const typeAndData = Buffer.concat([Buffer.from(type, 'latin1'), data]);
  // The checksum covers type and data, but not the length before them.
  return Buffer.concat([uint32(data.length), typeAndData, uint32(crc32(typeAndData))]);
}
