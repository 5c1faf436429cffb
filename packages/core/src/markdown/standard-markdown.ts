import type { Root } from 'mdast';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import remarkStringify from 'remark-stringify';
import { unified } from 'unified';
import { withEmptyTasks } from './empty-tasks';
import { isTooDeep } from './markdown-depth';
import { AS_MEANT } from './markdown-plugins';
import { meaningForAll, meaningOf } from './meaning-for-all';
import { changeOutsideCode } from './outside-code';
import { inMarkdown } from './own-marks';
import { without } from './without';
import { withoutBackslashes } from './without-backslashes';
import { withWrittenLines } from './written-lines';

const ourReader = unified()
  .use(remarkParse)
  .use(AS_MEANT)
  // Some readers know a table by three dashes below each heading. No column needs blanks to be as wide as its longest cell.
  .use(remarkGfm, { stringLength: () => 3 })
  // "<name>" is seldom meant as a tag, and the "--" of a signature makes no heading of the line above it.
  .use(without('htmlFlow', 'htmlText', 'setextUnderline'))
  // At the end of a line, two blanks are not seen by one who takes the text as it stands.
  .use(remarkStringify, {
    bullet: '-',
    rule: '-',
    handlers: { break: () => '  \n' },
    // The editor's library takes a table right below the words of a task for more of them.
    join: [
      (_above, block, parent) =>
        block.type === 'table' && parent.type === 'listItem' && typeof parent.checked === 'boolean'
          ? 1
          : null,
    ],
    // Tells that a path is not written as it is.
    unsafe: [{ before: '[A-Za-z]:', character: '\\' }],
  })
  .freeze();

/** Who edits a document sees each address where it stands in the file. */
const ourDocumentReader = ourReader()
  .use(without('definition', 'gfmFootnoteDefinition'))
  .use(withEmptyTasks)
  .freeze();

const ourMailReader = ourReader()
  .use(withWrittenLines)
  // As in a letter that begins with "                Lyon, le 3 mai".
  .use(without('codeIndented'))
  .freeze();

const asMeant = (markdown: string) =>
  changeOutsideCode(markdown, (text) => ourReader.parse(text), inMarkdown);

/** For a reader of Markdown that is not ours: with a backslash before each sign that it could take for a mark. */
export function inStandardMarkdown(markdown: string): string {
  if (isTooDeep(markdown)) return markdown;
  return ourDocumentReader.processSync(asMeant(markdown)).toString().replace(/\n$/, '');
}

interface Block {
  standard: string;
  /** With the empty lines below it. */
  written: string;
}

/** The lines that both texts have: one may have an empty line in a quote more than the other. */
const linesWithWords = (text: string) =>
  text.split('\n').flatMap((line, index) => (/[^\s>]/.test(line) ? [index] : []));

/** The blocks of a document, as `inStandardMarkdown` has them and as they were written. */
export function readBlocks(markdown: string): Block[] {
  if (isTooDeep(markdown)) return [{ standard: markdown, written: markdown }];
  const text = asMeant(markdown);
  const { children } = ourDocumentReader.runSync(ourDocumentReader.parse(text), text) as Root;
  const read = linesWithWords(text);
  const written = linesWithWords(markdown);
  const lines = markdown.split(/(?<=\n)/);
  let next = 0;
  const starts = children.map(({ position }) => {
    while (Number(read[next]) + 1 < Number(position?.start.line)) next++;
    return written[next] ?? lines.length;
  });
  return children.map((node, index) => ({
    standard: ourDocumentReader.stringify({ type: 'root', children: [node] }).replace(/\n$/, ''),
    written: lines.slice(starts[index], starts[index + 1]).join(''),
  }));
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
  const asWritten = spellings.find((spelling) => meaningForAll(spelling) === meaningOf(tree));
  return withoutBackslashes(asWritten ?? ourMailReader.stringify(tree).trimEnd());
}
