import type { Node } from '@tiptap/pm/model';
import { type EditorState, Selection } from '@tiptap/pm/state';

/** Beside the words that the caret stood beside, or behind those that have replaced them. */
export function findSamePlace({ doc, selection: { head } }: EditorState, after: Node): Selection {
  // Each editor has a schema of its own, and no node is the same in two.
  const before = after.type.schema.nodeFromJSON(doc.toJSON());
  const start = before.content.findDiffStart(after.content) ?? head;
  const end = before.content.findDiffEnd(after.content);
  const position = head <= start || !end ? head : end.b + Math.max(head - end.a, 0);
  return Selection.near(after.resolve(position), -1);
}
