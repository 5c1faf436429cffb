/** Whether a name from outside, joined to a folder, names exactly one entry directly inside it. */
export function isPlainPathSegment(name: string): boolean {
  return name !== '' && name !== '.' && name !== '..' && !/[/\\\0]/.test(name);
}
