import type { ReactNode } from 'react';

/** A code block, whose lines are left alone, or else a heading. */
const CODE_OR_HEADING = /^ {0,3}(`{3,}|~{3,}).*\n?([\s\S]*?)(?:^ {0,3}\1.*$|$(?![\s\S]))|^ {0,3}#{1,6} .+$/gm;
const TABLE_ROW = /^ {0,3}\|(.*?)\|?[ \t]*$/gm;
/** A code span, which is left alone, or else a link. */
const CODE_OR_LINK = /(`[^`\n]+`)|!?\[([^[\]\n]{0,200})\]\([^)\n]{0,500}\)/g;
const MARKS = /`([^`\n]+)`|^[:|\t -]{3,}$|\*\*|~~|`/gm;

const tabBetweenCells = (_row: string, cells: string) =>
  cells
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim().replaceAll('\\|', '|'))
    .join('\t');

const withoutMarks = (text: string) =>
  text.replace(TABLE_ROW, tabBetweenCells).replace(CODE_OR_LINK, '$1$2').replace(MARKS, '$1');

/**
 * A text that is too far from the view to be parsed, for those who listen to it or copy it: its headings, by which they
 * find their way, and its words without the marks of Markdown.
 */
export function PlainWords({ text }: { text: string }): ReactNode {
  const pieces: ReactNode[] = [];
  let position = 0;
  for (const { 0: match, 1: fence, 2: code, index } of text.matchAll(CODE_OR_HEADING)) {
    pieces.push(withoutMarks(text.slice(position, index)));
    position = index + match.length;
    if (fence) pieces.push(code);
    else {
      const [marks = '', ...words] = match.trim().split(' ');
      const Heading = `h${marks.length}` as 'h1';
      pieces.push(<Heading key={index}>{withoutMarks(words.join(' ')).trim()}</Heading>);
    }
  }
  return [...pieces, withoutMarks(text.slice(position))];
}
