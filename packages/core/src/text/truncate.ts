/** Cuts to `max` code points and appends the suffix, so a surrogate pair is never split. */
export function truncate(text: string, max: number, suffix = '…'): string {
  if (text.length <= max) return text;
  let end = 0;
  let kept = 0;
  for (const codePoint of text) {
    if (kept++ >= max) return text.slice(0, end) + suffix;
    end += codePoint.length;
  }
  return text;
}
