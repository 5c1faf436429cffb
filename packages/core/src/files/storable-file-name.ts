/** File systems allow 255 bytes; the rest is room for the suffix of a taken name. */
const MAX_NAME_BYTES = 215;

/**
 * The name without the marks that turn "fdp.exe" into "exe.pdf" on the screen, and with its stem shortened to what
 * every file system takes. In some scripts a character takes several bytes.
 */
export function toStorableFileName(name: string): string {
  const shown = name.replace(/\p{Bidi_Control}/gu, '').toWellFormed();
  const ext = /\.\w{1,10}$/.exec(shown)?.[0] ?? '';
  const stem = shown.slice(0, shown.length - ext.length);
  const { read } = new TextEncoder().encodeInto(stem, new Uint8Array(MAX_NAME_BYTES - ext.length));
  return stem.slice(0, read) + ext;
}
