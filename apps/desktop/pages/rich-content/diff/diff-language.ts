/*
 * Finds the highlighter's language for a file in a diff: a given language comes first, then the
 * extension, then plain text.
 */
import { resolveCodeLanguage } from '../code/code-language';

/** Extensions that the highlighter takes as they are, or through the aliases of code blocks. */
const PLAIN_EXTENSIONS = new Set(
  'c cpp cs css dart dockerfile go graphql html ini java js json jsonc jsx kt lua makefile md mdx php py r rb rs scala scss sh sql svelte swift toml ts tsx vue xml yaml yml zsh'.split(
    ' ',
  ),
);

const OTHER_EXTENSIONS = new Map(
  Object.entries({
    cc: 'cpp',
    cjs: 'javascript',
    h: 'c',
    hpp: 'cpp',
    htm: 'html',
    mjs: 'javascript',
    mts: 'typescript',
    svg: 'xml',
  }),
);

export function diffLanguageForFile(fileName: string, language?: string): string {
  if (language) return language;
  // Without a dot, `lastIndexOf` gives -1 and the slice starts at 0, so `Dockerfile` as a whole
  // becomes the extension `dockerfile`.
  const extension = fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase();
  return PLAIN_EXTENSIONS.has(extension)
    ? resolveCodeLanguage(extension)
    : (OTHER_EXTENSIONS.get(extension) ?? 'text');
}
