import { CFB } from '@e965/xlsx';
import { withPdf } from './open-pdf';

const CONTAINER_SIGNATURE = 'd0cf11e0a1b11ae1';
const WORD_FLAGS_AT = 0x0a;
const WORD_ENCRYPTED = 0x01;
const SLIDES_TOKEN_AT = 12;
const SLIDES_ENCRYPTED = 0xf3d1c4df;
const SHEET_FILE_PASS = 0x2f;

/** The record stands near the start of the globals, before anything that is encrypted. */
function hasFilePass(stream: Buffer): boolean {
  for (let at = 0; at + 4 <= Math.min(stream.length, 4096); at += 4 + stream.readUInt16LE(at + 2)) {
    if (stream.readUInt16LE(at) === SHEET_FILE_PASS) return true;
  }
  return false;
}

/** Where each format of this container says that it is encrypted. */
const MARKS: [stream: string, isEncrypted: (stream: Buffer) => boolean][] = [
  ['EncryptedPackage', () => true],
  ['WordDocument', (stream) => (stream.readUInt8(WORD_FLAGS_AT + 1) & WORD_ENCRYPTED) !== 0],
  ['Workbook', hasFilePass],
  ['Book', hasFilePass],
  ['Current User', (stream) => stream.readUInt32LE(SLIDES_TOKEN_AT) === SLIDES_ENCRYPTED],
];

/** A PDF may be encrypted only to forbid printing. It then opens without a password. */
async function needsPdfPassword(bytes: Buffer): Promise<boolean> {
  const { PasswordException } = await import('pdfjs-dist/legacy/build/pdf.mjs');
  return withPdf(bytes, () => false).catch((error) => error instanceof PasswordException);
}

export const isPdf = (bytes: Buffer) => bytes.toString('latin1', 0, 4) === '%PDF';

export async function isPasswordProtected(bytes: Buffer): Promise<boolean> {
  if (isPdf(bytes)) return needsPdfPassword(bytes);
  if (bytes.toString('hex', 0, 8) !== CONTAINER_SIGNATURE) return false;
  const container = CFB.read(bytes, { type: 'buffer' });
  return MARKS.some(([name, isEncrypted]) => {
    const stream: { content: ArrayLike<number> } | null = CFB.find(container, name);
    return stream !== null && isEncrypted(Buffer.from(stream.content));
  });
}
