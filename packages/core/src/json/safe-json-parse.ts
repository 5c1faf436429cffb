export function stripBom(text: string): string {
  return text.startsWith('\uFEFF') ? text.slice(1) : text;
}

/** Parses JSON that may begin with a byte-order mark, as Windows editors write it. Throws on invalid JSON. */
export function safeJsonParse(text: string): unknown {
  return JSON.parse(stripBom(text));
}
