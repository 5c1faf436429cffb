import { unzipSync } from 'fflate';

const isZip = (bytes: Buffer) => bytes.toString('latin1', 0, 4) === 'PK\x03\x04';

/** What the members of an archive say they hold. Zero for anything else. */
export function unpackedSize(bytes: Buffer): number {
  let total = 0;
  if (isZip(bytes)) {
    unzipSync(bytes, {
      filter({ originalSize }) {
        total += originalSize;
        return false;
      },
    });
  }
  return total;
}
