/** For comparing names: a Mac may store "é" as two characters where a keyboard types one. */
export function searchKey(text: string): string {
  return text.normalize('NFC').toLowerCase();
}
