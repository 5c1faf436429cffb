/** File systems allow 255 bytes; the rest is room for the suffix of a taken name. */
const MAX_NAME_BYTES = 215;

/**
 * The name, or the title, as one path segment that every desktop system takes. It goes without the marks that turn
 * "fdp.exe" into "exe.pdf" on the screen, and its stem is shortened: in some scripts a character takes several bytes.
 */
export function toStorableFileName(name: string): string {
  const shown = name
    .replace(/[\p{Bidi_Control}\p{Cc}]/gu, '')
    .replace(/[<>:"/\\|?*]/g, '_')
    .trim()
    .toWellFormed();
  const ext = /\.\w{1,10}$/.exec(shown)?.[0] ?? '';
  const stem = shown.slice(0, shown.length - ext.length);
  const { read } = new TextEncoder().encodeInto(stem, new Uint8Array(MAX_NAME_BYTES - ext.length));
  return stem.slice(0, read) + ext;
}
