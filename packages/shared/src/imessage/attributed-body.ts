const CLASS_NAME = 'NSString';
const TEXT_MARKER = 0x2b;
/** A length byte with one of these values announces a little-endian length of so many bytes. */
const LENGTH_WIDTHS = new Map([
  [0x81, 2],
  [0x82, 4],
]);

function isFraming(byte: number | undefined): boolean {
  return byte !== undefined && (byte < 0x20 || (byte >= 0x80 && byte <= 0xbf));
}

/** The text inside a message's archived attributed string, which is often the only place that holds it. */
export function decodeAttributedBody(hex: string | undefined): string | undefined {
  const bytes = Buffer.from(hex ?? '', 'hex');
  const classAt = bytes.indexOf(CLASS_NAME);
  if (classAt < 0) return undefined;
  let at = classAt + CLASS_NAME.length;
  while (isFraming(bytes[at])) at++;
  if (bytes[at++] !== TEXT_MARKER) return undefined;

  const first = bytes[at++] ?? 0;
  const width = LENGTH_WIDTHS.get(first) ?? 0;
  const length = width
    ? bytes.subarray(at, at + width).reduceRight((sum, byte) => sum * 256 + byte, 0)
    : first;
  return length > 0 ? bytes.toString('utf8', at + width, at + width + length) : undefined;
}
