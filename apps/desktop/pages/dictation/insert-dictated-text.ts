const NEEDS_NO_SPACE_BEFORE = /^[\s,.;:!?)]/;

/** Puts a transcript into the draft, with the spaces that a typist would add. Nothing for a blank one. */
export function insertDictatedText(
  draft: string,
  transcript: string,
  cursor: number,
): { text: string; cursor: number } | undefined {
  const words = transcript.trim();
  if (!words) return undefined;
  const position = Math.max(0, cursor);
  const after = draft.slice(position);
  // One line break at the very end is a slip; two are a new paragraph.
  const before =
    after === '' && !/\n\r?\n$/.test(draft) ? draft.replace(/\r?\n$/, '') : draft.slice(0, position);
  const lead = /\S$/.test(before) && !NEEDS_NO_SPACE_BEFORE.test(words) ? ' ' : '';
  const trail = after !== '' && !NEEDS_NO_SPACE_BEFORE.test(after) ? ' ' : '';
  const upToCursor = before + lead + words + trail;
  return { text: upToCursor + after, cursor: upToCursor.length };
}
