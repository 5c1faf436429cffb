const HEIC_MIME_TYPES = ['image/heic', 'image/heif', 'image/heic-sequence', 'image/heif-sequence'];
const HEIC_FTYP_BRANDS = ['heic', 'heix', 'hevc', 'hevx', 'heim', 'heis', 'hevm', 'hevs'];

/** Looks through the brands of the file's first box. */
function hasHeicMagicBytes(bytes: Buffer): boolean {
  if (bytes.length < 12 || bytes.toString('latin1', 4, 8) !== 'ftyp') return false;
  const boxSize = bytes.readUInt32BE(0);
  const boxEnd = boxSize > 8 ? Math.min(boxSize, bytes.length) : bytes.length;
  for (let at = 8; at + 4 <= boxEnd; at += 4) {
    if (HEIC_FTYP_BRANDS.includes(bytes.toString('latin1', at, at + 4))) return true;
  }
  return false;
}

/** Browsers often have no type for a HEIC photo, so the bytes count too. */
export function isHeicImage(mimeType: string, bytes: Buffer): boolean {
  return HEIC_MIME_TYPES.includes(mimeType.trim().toLowerCase()) || hasHeicMagicBytes(bytes);
}
