import type { Root } from 'mdast';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import remarkStringify from 'remark-stringify';
import { unified } from 'unified';
import { withMarksOutsideBold } from './bold-marks';
import { isTooDeep } from './markdown-depth';
import { withProductsAsText } from './products-as-text';
import { withWholeCells } from './table-cells';
import { withUnusedDefinitions } from './unused-definitions';
import { withWrittenLines } from './written-lines';
import { withNumbersAsText } from './written-numbers';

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
  .use(withTagsAsText)
  .use(withProductsAsText)
  .use(withUnusedDefinitions)
  // At the end of a line, two blanks are not seen by one who takes the text as it stands.
  .use(remarkStringify, { bullet: '-', rule: '-', handlers: { break: () => '  \n' } })
  .freeze();

const ourMailReader = ourReader().use(withWrittenLines).freeze();

const meaningOf = (tree: Root) =>
  JSON.stringify(tree, (key, value) => {
    if (key === 'children') return value.filter((node: { value?: string }) => node.value !== '');
    return key === 'position' ? undefined : value;
  });

/** As it was written if any reader takes it as ours does, and else anew, with a backslash before what is no mark. */
function writeForAll(reader: typeof ourReader, text: string, ...spellings: string[]): string {
  if (isTooDeep(text)) return text;
  const tree = reader.runSync(reader.parse(text)) as Root;
  const meaning = meaningOf(tree);
  const asWritten = [text, ...spellings].find((spelling) => meaningOf(anyReader.parse(spelling)) === meaning);
  return asWritten ?? reader.stringify(tree).trimEnd();
}

const asMeant = (markdown: string) => withMarksOutsideBold(withWholeCells(markdown));

/** For a reader of Markdown that is not ours: it shows the text as a chat does. */
export function inStandardMarkdown(markdown: string): string {
  return writeForAll(ourReader, asMeant(markdown));
}

const LINE_END = /(?<=[^\s\\]|\\\\)[ \t]*\r?\n(?=[ \t]*\S)/g;

/** A mail as its editor shows it and as it goes out. Each line ends where it was ended. */
export function inMailMarkdown(message: string): string {
  const text = withNumbersAsText(asMeant(message));
  return writeForAll(ourMailReader, text, text.replace(LINE_END, '  \n'));
}
