export interface DecodedText {
  /** Without a byte-order mark. */
  text: string;
  encoding: 'utf-8' | 'utf-16le' | 'utf-16be' | 'windows-1252';
}

const PROBE_BYTES = 8192;

/** A null byte is in no text but UTF-16, where every Latin letter has one in the same half. */
function encodingByNulls(head: Uint8Array): DecodedText['encoding'] | 'binary' | undefined {
  const even = head.filter((byte, index) => byte === 0 && index % 2 === 0).length;
  const odd = head.filter((byte, index) => byte === 0 && index % 2 === 1).length;
  if (even + odd === 0) return undefined;
  const mostly = head.length / 4;
  if (even === 0 && odd > mostly) return 'utf-16le';
  return odd === 0 && even > mostly ? 'utf-16be' : 'binary';
}

function encodingOf(bytes: Uint8Array): DecodedText['encoding'] | 'binary' | undefined {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le';
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return 'utf-16be';
  return encodingByNulls(bytes.subarray(0, PROBE_BYTES));
}

/** Western letters beyond ASCII stand alone or in pairs; Cyrillic, Greek or Japanese bytes form whole words. */
function isWestern(bytes: Uint8Array): boolean {
  const accented = bytes.filter((byte) => byte >= 0x80).length;
  const inWords = bytes.filter((byte, at) => Math.min(byte, bytes[at - 1] ?? 0, bytes[at - 2] ?? 0) >= 0x80);
  return inWords.length <= accented / 4;
}

/** Reads a text in whichever encoding it has. Undefined for bytes that are no text, or in one that cannot be told. */
export function decodeText(bytes: Uint8Array): DecodedText | undefined {
  const encoding = encodingOf(bytes);
  if (encoding === 'binary') return undefined;
  if (encoding) return { text: new TextDecoder(encoding).decode(bytes), encoding };
  try {
    return { text: new TextDecoder('utf-8', { fatal: true }).decode(bytes), encoding: 'utf-8' };
  } catch {
    // Control characters are what tells a compressed file from a Western text.
    const head = bytes.subarray(0, PROBE_BYTES);
    const controls = head.filter((byte) => byte < 0x20 && ![0x09, 0x0a, 0x0c, 0x0d, 0x1b].includes(byte));
    if (controls.length > head.length / 100 || !isWestern(bytes)) return undefined;
    return { text: new TextDecoder('windows-1252').decode(bytes), encoding: 'windows-1252' };
  }
}

/** For showing a file as text, whatever it is. */
export function textOf(bytes: Uint8Array): string {
  return decodeText(bytes)?.text ?? new TextDecoder().decode(bytes);
}
