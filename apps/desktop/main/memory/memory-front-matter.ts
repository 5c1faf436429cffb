import { stripBom } from '@ostral/core/json/safe-json-parse';

// The agent writes these blocks freehand ("description: Note: call first"), which YAML would refuse. So they
// are read and edited line by line, and every other line stays exactly as it was.

const BLOCK = /^---[\r\n]+(?:---|([\s\S]*?)[\r\n]+---)[\r\n]*/;

/** `block` includes the line breaks after it, and is empty when the text has no front matter. */
function split(file: string): { block: string; lines: string[]; body: string } {
  const text = stripBom(file);
  const [block = '', inner] = BLOCK.exec(text) ?? [];
  return { block, lines: inner?.split(/\r?\n/) ?? [], body: text.slice(block.length) };
}

function splitLine(line: string): { key: string; value: string } {
  const colon = line.indexOf(':');
  return { key: line.slice(0, Math.max(colon, 0)).trim(), value: line.slice(colon + 1).trim() };
}

function decodeValue(value: string): string {
  try {
    return value.startsWith('"') ? String(JSON.parse(value)) : value;
  } catch {
    return value;
  }
}

function serializeFrontmatterValue(value: string): string {
  return /^[\w -]+$/.test(value) ? value : JSON.stringify(value);
}

export function parseFrontmatter(text: string): Partial<Record<string, string>> {
  const fields = split(text)
    .lines.map(splitLine)
    .filter(({ key, value }) => key && value);
  return Object.fromEntries(fields.map(({ key, value }) => [key, decodeValue(value)]));
}

export function stripFrontmatter(text: string): string {
  return split(text).body.trimStart();
}

/** The text's front matter followed by a new body. */
export function replaceBody(text: string, body: string): string {
  const { block } = split(text);
  // A text that begins with a rule and has another would be taken for front matter, unless there already is one.
  if (!block && split(body).block) return `---\n---\n\n${body}`;
  return block.endsWith('---') ? `${block}\n${body}` : block + body;
}

/** Sets one field, or removes it for null. */
export function upsertFrontmatterField(text: string, key: string, value: string | null): string {
  const { lines, body } = split(text);
  const position = lines.findIndex((line) => splitLine(line).key === key);
  if (position === -1 && value === null) return text;

  const replacement = value === null ? [] : [`${key}: ${serializeFrontmatterValue(value)}`];
  const edited = lines.toSpliced(position === -1 ? lines.length : position, 1, ...replacement);
  return ['---', ...edited, '---', body].join(text.includes('\r\n') ? '\r\n' : '\n');
}
