/** The statements of a diagram, header first, without blank lines, comments and directives. */
export function prepareLines(text: string): [string, ...string[]] {
  const [header, ...rest] = text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line && !line.startsWith('%%'));
  if (header === undefined) throw new Error('Empty mermaid diagram');
  return [header, ...rest];
}

export function normalizeBrTags(label: string): string {
  return label
    .replace(/^"(.*)"$/s, '$1')
    .replace(/<br\s*\/?>|\\n/gi, (mark) => (mark === '\\N' ? mark : '\n'))
    .replace(/<\/?(?:sub|sup|small|mark)>/gi, '');
}

export function optionalLabel(text: string | undefined): string | undefined {
  const trimmed = text?.trim();
  return trimmed ? normalizeBrTags(trimmed) : undefined;
}

/** A keyword and the trimmed rest of its line. */
export function splitKeyword(line: string): [keyword: string, rest: string] {
  const end = line.search(/\s|$/);
  return [line.slice(0, end), line.slice(end).trim()];
}
