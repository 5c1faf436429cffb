/** Between two lines of dashes at the very start. It holds a title and settings, which are not drawn. */
const FRONT_MATTER = /^\s*---[ \t]*\r?\n(?:.*\n)*?[ \t]*---[ \t]*(?:\r?\n|$)/;

/** The statements of a diagram, header first, without blank lines, comments and directives. */
export function prepareLines(text: string): [string, ...string[]] {
  const [header, ...rest] = text
    .replace(FRONT_MATTER, '')
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line && !line.startsWith('%%'));
  if (header === undefined) throw new Error('Empty mermaid diagram');
  return [header, ...rest];
}

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ' };

/** Reads "&amp;" and "&#35;", and the forms with "#" in place of "&" that these diagrams have of their own. */
function decodeEntities(text: string): string {
  return text.replace(/&(#)?(\w+);|#(\w+);/g, (written, isNumbered, name = '', ownName = '') => {
    if (isNumbered || /^\d+$/.test(ownName)) {
      const code = Number(ownName || name.replace(/^x/i, '0x'));
      return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : written;
    }
    return ENTITIES[name || ownName] ?? written;
  });
}

export function normalizeBrTags(label: string): string {
  const text = label
    .replace(/^"(.*)"$/s, '$1')
    .replace(/<br\s*\/?>|\\n/gi, (mark) => (mark === '\\N' ? mark : '\n'))
    .replace(/<\/?(?:sub|sup|small|mark|b|strong|i|em|u|s|del|code|span|font)(?:\s[^<>]*)?>/gi, '');
  return decodeEntities(text);
}

/**
 * A semicolon ends a statement, but not within brackets, quotes, a "|label|" or an entity. Outside of those "#f96;" is a
 * colour. So does "~~~", a link that is not drawn.
 */
export function splitStatements(line: string): string[] {
  const pieces = line.match(/"[^"]*"|\|[^|]*\||&(?:#\w+|[a-z]{2,});|~{3,}|[^;]|;/g) ?? [];
  const statements = [''];
  let depth = 0;
  for (const piece of pieces) {
    if ('[({'.includes(piece)) depth += 1;
    if ('])}'.includes(piece)) depth = Math.max(0, depth - 1);
    if (/^(;|~~~+)$/.test(piece) && depth === 0) statements.push('');
    else statements.push((statements.pop() ?? '') + piece);
  }
  return statements.map((statement) => statement.trim()).filter(Boolean);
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
