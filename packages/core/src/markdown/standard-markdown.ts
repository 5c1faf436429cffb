import type { Root } from 'mdast';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import remarkStringify from 'remark-stringify';
import { unified } from 'unified';
import { withDrawnFigures } from '../text/raised-figures';
import { withListMarksAsText } from './list-marks';
import { isTooDeep } from './markdown-depth';
import { AS_MEANT } from './markdown-plugins';
import { changeOutsideCode } from './outside-code';
import { inMarkdown } from './own-marks';
import { without } from './without';
import { withWrittenLines } from './written-lines';

const anyReader = unified().use(remarkParse).use(remarkGfm).freeze();

const ourReader = unified()
  .use(remarkParse)
  .use(AS_MEANT)
  // Some readers know a table by three dashes below each heading. No column needs blanks to be as wide as its longest cell.
  .use(remarkGfm, { stringLength: () => 3 })
  // "<name>" is seldom meant as a tag.
  .use(without('htmlFlow', 'htmlText'))
  // At the end of a line, two blanks are not seen by one who takes the text as it stands.
  .use(remarkStringify, {
    bullet: '-',
    rule: '-',
    handlers: { break: () => '  \n' },
    // Tells that a path is not written as it is.
    unsafe: [{ before: '[A-Za-z]:', character: '\\' }],
  })
  .freeze();

/** Who edits a document sees each address where it stands in the file. */
const ourDocumentReader = ourReader().use(without('definition', 'gfmFootnoteDefinition')).freeze();

const ourMailReader = ourReader()
  // After a no-break space, no reader takes a sign or a number for a list's.
  .use(withListMarksAsText, '\u00a0')
  .use(withWrittenLines)
  // As in a letter that begins with "                Lyon, le 3 mai".
  .use(without('codeIndented'))
  .freeze();

const asMeant = (markdown: string) =>
  changeOutsideCode(
    markdown,
    (text) => ourReader.parse(text),
    (text) => inMarkdown(withDrawnFigures(text)),
  );

/** For a reader of Markdown that is not ours: with a backslash before each sign that it could take for a mark. */
export function inStandardMarkdown(markdown: string): string {
  if (isTooDeep(markdown)) return markdown;
  return ourDocumentReader.processSync(asMeant(markdown)).toString().trimEnd();
}

const meaningOf = (tree: Root) =>
  JSON.stringify(tree, (key, value) => {
    if (key === 'children') return value.filter((node: { value?: string }) => node.value !== '');
    return key === 'position' ? undefined : value;
  });

/** The backslashes of a path stay: it has two for each, or for none. */
const ESCAPED = /\\\\|\\([!-/:-@[\]-`{-~])(?:\\\1)*/g;
const ESCAPED_MARK = /(?<=^[ \t>]*\d*)\\([-+*.)])[ \t\u00a0]/gm;
const LINE_START = /(?:^|\n)[ \t>]*(?:(?:[-+*]|\d+[.)])[ \t]+)?$/;
/** Of the signs to be tried, times the length of the text that is read anew for each. */
const MAX_EFFORT = 100_000;

const withBareSigns = (text: string) =>
  text.replace(ESCAPED, (written, sign) => (sign ? written.replaceAll('\\', '') : written));
const meaningForAll = (text: string) => meaningOf(anyReader.parse(text)).replace(/[ \u00a0]/g, '');

function withFewBackslashes(written: string): string {
  const meaning = meaningForAll(written);
  const isSame = (text: string) => meaningForAll(text) === meaning;
  const marked = written.replace(ESCAPED_MARK, '$1\u00a0');
  const block = isSame(marked) ? marked : written;
  const bare = withBareSigns(block);
  if (isSame(bare)) return bare;
  const signs = [...block.matchAll(ESCAPED)].filter(([, sign]) => sign).reverse();
  if (signs.length * block.length > MAX_EFFORT) return block;
  let text = block;
  for (const { 0: escaped, index } of signs) {
    const before = text.slice(0, index);
    const rest = withBareSigns(escaped) + text.slice(index + escaped.length);
    const spellings = [before + rest, ...(LINE_START.test(before) ? [`${before}\u00a0${rest}`] : [])];
    text = spellings.find(isSame) ?? text;
  }
  return text;
}

/**
 * One who takes the text as it stands would see a backslash. It stays where any reader of Markdown needs it. Behind the mark
 * of a list, and before another sign that begins a line, a no-break space does as well.
 */
function withoutBackslashes(markdown: string): string {
  const text = markdown
    .split(/(\n{2,})/)
    .map((block) => (block.includes('\\') ? withFewBackslashes(block) : block))
    .join('');
  return meaningForAll(text) === meaningForAll(markdown) ? text : markdown;
}

const LINE_END = /(?<=[^\s\\]|\\\\)[ \t]*\r?\n(?=[ \t]*\S)/g;

/**
 * A mail as its editor shows it and as it goes out. Each line ends where it was ended, and what any reader takes as ours
 * does stays as it was written.
 */
export function inMailMarkdown(message: string): string {
  if (isTooDeep(message)) return message;
  const text = asMeant(message);
  const tree = ourMailReader.runSync(ourMailReader.parse(text), text) as Root;
  const spellings = [text, text.replace(LINE_END, '  \n')];
  const asWritten = spellings.find((spelling) => meaningOf(anyReader.parse(spelling)) === meaningOf(tree));
  return withoutBackslashes(asWritten ?? ourMailReader.stringify(tree).trimEnd());
}
