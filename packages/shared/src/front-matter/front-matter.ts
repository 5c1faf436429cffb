import { parse, stringify } from 'yaml';

export interface FrontMatterDocument {
  /** An empty record without front matter. YAML allows a list or a scalar here, so callers check the shape. */
  data: unknown;
  body: string;
}

// Only YAML is read: a language tag such as "---js" opens no block, so nothing is ever evaluated.
const OPENING_LINE = /^\uFEFF?---[ \t]*(?:ya?ml[ \t]*)?\r?\n/;
const CLOSING_LINE = /(?<=^|\n)---[^\n]*(?:\n|$)/;

const MAX_REMEMBERED_HEADERS = 1000;
/** Every send lists all skills again, and parsing their unchanged YAML would be most of that work. */
const parsedHeaders = new Map<string, FrontMatterDocument['data']>();

function parseHeader(yaml: string): FrontMatterDocument['data'] {
  const data = parsedHeaders.get(yaml) ?? parse(yaml, { logLevel: 'error' }) ?? {};
  if (parsedHeaders.size >= MAX_REMEMBERED_HEADERS) parsedHeaders.clear();
  parsedHeaders.set(yaml, data);
  return structuredClone(data);
}

/** People write "description: Use when: …" without the quotes that YAML asks for. The agent engine takes it, too. */
function quoteUnreadableValues(yaml: string): string {
  return yaml.replace(/^([\w-]+): +(\S.*)$/gm, (line, key: string, value: string) => {
    try {
      parseHeader(line);
      return line;
    } catch {
      return `${key}: ${JSON.stringify(value.trim())}`;
    }
  });
}

function split(text: string, readHeader: typeof parseHeader): FrontMatterDocument {
  const opening = OPENING_LINE.exec(text);
  if (!opening) return { data: {}, body: text };

  const rest = text.slice(opening[0].length);
  const closing = CLOSING_LINE.exec(rest);
  return {
    data: readHeader(rest.slice(0, closing?.index)),
    body: closing ? rest.slice(closing.index + closing[0].length) : '',
  };
}

/** Splits Markdown into its YAML front matter and its body. Throws when the YAML does not parse. */
export function parseFrontMatter(text: string): FrontMatterDocument {
  return split(text, parseHeader);
}

/** The same, for a file that somebody wrote by hand and that is already in use. */
export function parseFrontMatterLeniently(text: string): FrontMatterDocument {
  return split(text, (yaml) => {
    try {
      return parseHeader(yaml);
    } catch {
      return parseHeader(quoteUnreadableValues(yaml));
    }
  });
}

export function stringifyFrontMatter(data: Record<string, unknown>, body: string): string {
  return `---\n${stringify(data, { lineWidth: 0 })}---\n${body}`;
}
