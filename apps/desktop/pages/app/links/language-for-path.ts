/**
 * Finds the language name for a path by its ending, in a table built once from two compact lists.
 */
const EXTENSIONS = {
  typescript: 'ts tsx',
  javascript: 'js jsx',
  markdown: 'md',
  python: 'py',
  ruby: 'rb',
  rust: 'rs',
  kotlin: 'kt',
  yaml: 'yaml yml',
  shell: 'sh bash',
  c: 'c h',
  cpp: 'cpp hpp',
};

const NAMED_AS_THEIR_EXTENSION = 'json go swift css scss less html xml java sql graphql dockerfile toml';

const LANGUAGES = new Map([
  ...Object.entries(EXTENSIONS).flatMap(([language, list]) =>
    list.split(' ').map((ending) => [ending, language] as const),
  ),
  ...NAMED_AS_THEIR_EXTENSION.split(' ').map((language) => [language, language] as const),
]);

export function languageForPath(path: string, language?: string): string {
  // A given language wins. "App.TSX" yields "tsx" and so typescript; a bare "Dockerfile" has no
  // dot, so the whole name is looked up.
  return language ?? LANGUAGES.get(path.slice(path.lastIndexOf('.') + 1).toLowerCase()) ?? 'plaintext';
}
