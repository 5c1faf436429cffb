/*
 * Guesses a language for highlighting, either from a file's name or from the text itself. Names go
 * through the extension table and end at `text` if nothing matches; content is tested for JSON,
 * then for an opening code fence, and ends at `markdown`.
 */
import { splitStoredName } from '@ostral/core/files/stored-name';

const EXTENSIONS_BY_LANGUAGE = {
  typescript: 'ts tsx mts',
  javascript: 'js jsx mjs cjs',
  python: 'py',
  json: 'json',
  markdown: 'md',
  css: 'css',
  scss: 'scss',
  less: 'less',
  html: 'html htm',
  xml: 'xml svg',
  yaml: 'yaml yml',
  bash: 'sh bash zsh fish',
  rust: 'rs',
  go: 'go',
  ruby: 'rb',
  php: 'php',
  java: 'java',
  kotlin: 'kt',
  swift: 'swift',
  c: 'c h',
  cpp: 'cpp hpp cc',
  csharp: 'cs',
  sql: 'sql',
  graphql: 'graphql gql',
  dart: 'dart',
  lua: 'lua',
  scala: 'scala',
  svelte: 'svelte',
  vue: 'vue',
  toml: 'toml',
  ini: 'ini',
  dockerfile: 'dockerfile',
  makefile: 'makefile',
};

/**
 * Turns the table round, from `tsx` to `typescript`. An extension listed under two languages would
 * go to the later one.
 */
const LANGUAGES = new Map(
  Object.entries(EXTENSIONS_BY_LANGUAGE).flatMap(([language, extensions]) =>
    extensions.split(' ').map((extension) => [extension, language] as const),
  ),
);

export function fileNameOf(path: string): string {
  return splitStoredName(path.split(/[/\\]/).at(-1) ?? path).name;
}

/** In lower case. A name without a dot is its own extension, which gives Dockerfile and Makefile theirs. */
export function extensionOf(path: string): string {
  const name = fileNameOf(path);
  return name.slice(name.lastIndexOf('.') + 1).toLowerCase();
}

export function languageForFileName(path: string): string {
  return LANGUAGES.get(extensionOf(path)) ?? 'text';
}

/**
 * Compares only the outer characters and parses nothing, so `{a}` passes as well. Empty text gives
 * `undefinedundefined`, which matches neither pair.
 */
export function looksLikeJson(text: string): boolean {
  const trimmed = text.trim();
  return ['{}', '[]'].includes(`${trimmed.at(0)}${trimmed.at(-1)}`);
}

/**
 * Only a fence at the very start counts, as the pattern has no `m` flag; one without a language
 * after it gives `markdown`.
 */
export function detectContentLanguage(text: string): string {
  return looksLikeJson(text) ? 'json' : (/^```(\w+)/.exec(text)?.[1] ?? 'markdown');
}
