import type { Node } from '@tiptap/pm/model';
import { type EditorState, Selection, TextSelection } from '@tiptap/pm/state';
import { matchPlaces } from '../ui/match-places';

/** The document's words, each at its position. A row of a table is a line. */
function wordsInPlace(doc: Node): string {
  let words = '';
  let rowEnd = 0;
  doc.descendants((node, position) => {
    if (node.type.name === 'tableRow') {
      words = words.padEnd(position, '\n');
      rowEnd = position + node.nodeSize;
    }
    if (node.text) words = words.padEnd(position, position < rowEnd ? '\t' : '\n') + node.text;
  });
  return words.padEnd(doc.content.size, '\n');
}

/** Where the caret goes once the document has been written anew. Words that are selected stay so. */
export function findSamePlace(
  { doc, selection: { anchor, head } }: Pick<EditorState, 'doc' | 'selection'>,
  after: Node,
): Selection {
  const find = matchPlaces(wordsInPlace(doc), wordsInPlace(after));
  const place = after.resolve(find(head));
  if (anchor !== head) {
    const start = after.resolve(find(anchor));
    const wordsBetween = (text: Node, one: number, other: number) =>
      text.textBetween(Math.min(one, other), Math.max(one, other), '\n');
    if (wordsBetween(doc, anchor, head) === wordsBetween(after, start.pos, place.pos))
      return TextSelection.between(start, place);
  }
  return Selection.near(place, -1);
}
