import type { Root } from 'mdast';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import remarkStringify from 'remark-stringify';
import { unified } from 'unified';
import { withDrawnFigures } from '../text/raised-figures';
import { withDefinitions } from './definitions';
import { withGapsAsText } from './gaps-as-text';
import { withListMarksAsText } from './list-marks';
import { isTooDeep } from './markdown-depth';
import { changeOutsideCode } from './outside-code';
import { inMarkdown } from './own-marks';
import { withProductsAsText } from './products-as-text';
import { withStruckWords } from './struck-words';
import { withWrittenLines } from './written-lines';

/** "<name>" is seldom meant as a tag. */
function withTagsAsText(this: { data: () => object }): void {
  const settings: { micromarkExtensions?: object[] } = this.data();
  const tags = { disable: { null: ['htmlFlow', 'htmlText'] } };
  settings.micromarkExtensions = [...(settings.micromarkExtensions ?? []), tags];
}

const anyReader = unified().use(remarkParse).use(remarkGfm).freeze();

const ourReader = unified()
  .use(remarkParse)
  // Some readers know a table by three dashes below each heading. No column needs blanks to be as wide as its longest cell.
  .use(remarkGfm, { singleTilde: false, stringLength: () => 3 })
  .use(withStruckWords)
  .use(withGapsAsText)
  .use(withTagsAsText)
  .use(withProductsAsText)
  .use(withDefinitions)
  // At the end of a line, two blanks are not seen by one who takes the text as it stands.
  .use(remarkStringify, {
    bullet: '-',
    rule: '-',
    handlers: { break: () => '  \n' },
    // Tells that a path is not written as it is.
    unsafe: [{ before: '[A-Za-z]:', character: '\\' }],
  })
  .freeze();

const ourMailReader = ourReader()
  // After a no-break space, no reader takes a sign or a number for a list's.
  .use(withListMarksAsText, '\u00a0')
  .use(withWrittenLines)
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
  return ourReader.processSync(asMeant(markdown)).toString().trimEnd();
}

const meaningOf = (tree: Root) =>
  JSON.stringify(tree, (key, value) => {
    if (key === 'children') return value.filter((node: { value?: string }) => node.value !== '');
    return key === 'position' ? undefined : value;
  });

/** As in "- 12. Januar", which the editor draws as it is written. */
const NUMBER_OF_POINT = /(?<=^[ \t>]*(?:[-+*]|\d+[.)])[ \t]+\d+)[.)]/gm;

/** Whether the editor shows all that the marks of its lists say. */
export function drawsListMarks(markdown: string): boolean {
  if (isTooDeep(markdown)) return true;
  const text = markdown.replace(NUMBER_OF_POINT, ',');
  const tree = anyReader.parse(text);
  const drawn = meaningOf(tree);
  withListMarksAsText()(tree, text);
  return meaningOf(tree) === drawn;
}

const ESCAPED_MARK = /(?<=^[ \t>]*\d*)\\([-+*.)])[ \t\u00a0]/gm;
/** As in "\[1]: https://a.example". */
const ESCAPED_LABEL = /(?<=^[ \t>]*(?:(?:[-+*]|\d+[.)])[ \t]+)?)\\\[([^[\]\\\n]+)\\?\]:/gm;
const ESCAPED_SIGN = /\\([*_[\]:])/g;

/**
 * One who takes the text as it stands would see a backslash. A no-break space keeps a line from being a list's, or a link's
 * address, as well, and many another sign is read as one anyway.
 */
function withoutBackslashes(markdown: string): string {
  const meaning = (text: string) =>
    meaningOf(anyReader.parse(text))
      .replace(/\u00a0(?=\[)/g, '')
      .replaceAll('\u00a0', ' ');
  const written = meaning(markdown);
  const bare = markdown.replace(ESCAPED_MARK, '$1\u00a0').replace(ESCAPED_LABEL, '\u00a0[$1]:');
  // In code, the backslash is a sign.
  return [bare.replace(ESCAPED_SIGN, '$1'), bare].find((text) => meaning(text) === written) ?? markdown;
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
