import { strFromU8, unzipSync } from 'fflate';

/** Documents of the older formats are not. */
export const isPacked = (bytes: Buffer) => bytes.toString('latin1', 0, 4) === 'PK\x03\x04';

/** What the members of an archive say they hold. Zero for anything else. */
export function unpackedSize(bytes: Buffer): number {
  let total = 0;
  if (isPacked(bytes)) {
    unzipSync(bytes, {
      filter({ originalSize }) {
        total += originalSize;
        return false;
      },
    });
  }
  return total;
}

/** Texts of a packed document, by their paths in it. */
export function readParts(bytes: Buffer, isWanted: RegExp): Map<string, string> {
  const parts = unzipSync(bytes, { filter: ({ name }) => isWanted.test(name) });
  return new Map(Object.entries(parts).map(([path, part]) => [path, strFromU8(part)]));
}
