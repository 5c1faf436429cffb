/** The body of the first fenced block, or the whole text when it has none. */
export function extractFencedBody(text: string): string | null {
  return (/```[\w-]* *\r?\n([\s\S]*?)```/.exec(text)?.[1] ?? text).trim() || null;
}
