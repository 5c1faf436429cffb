/** What becomes of a file's mode. Windows keeps only whether the file can be written. */
export function keptMode(mode: number): number {
  if (process.platform !== 'win32') return mode;
  return mode & 0o200 ? 0o666 : 0o444;
}
