import type { Node } from '@tiptap/pm/model';
import { type EditorState, Selection } from '@tiptap/pm/state';
import { matchPlaces } from '../ui/match-places';

/** The document's words, each at its position. */
function wordsInPlace(doc: Node): string {
  let words = '';
  doc.descendants((node, position) => {
    if (node.text) words = words.padEnd(position, '\n') + node.text;
  });
  return words.padEnd(doc.content.size, '\n');
}

/** Where the caret goes once the document has been written anew. */
export function findSamePlace(
  { doc, selection: { head } }: Pick<EditorState, 'doc' | 'selection'>,
  after: Node,
): Selection {
  const place = matchPlaces(wordsInPlace(doc), wordsInPlace(after))(head);
  return Selection.near(after.resolve(place), -1);
}
