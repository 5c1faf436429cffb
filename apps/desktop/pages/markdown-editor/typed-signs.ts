import { STARRED } from '@ostral/core/markdown/list-marks';
import { Extension, InputRule } from '@tiptap/core';
import { BulletList } from '@tiptap/extension-list';
import { NodeRange } from '@tiptap/pm/model';
import { type EditorState, Plugin } from '@tiptap/pm/state';
import { liftTarget } from '@tiptap/pm/transform';

const ENDS_WITH_SIGNED_LINE = /(?:^|\n)[-+*]\s.*$/;

/** Whether the line above has kept its sign, as this one then does. */
function isBelowSign({ selection: { $from } }: EditorState): boolean {
  const above = $from.node(-1).children.slice(0, $from.index(-1));
  const text = above.findLast(({ content }) => content.size > 0);
  return (
    text?.type.name === 'paragraph' &&
    ENDS_WITH_SIGNED_LINE.test(text.textBetween(0, text.content.size, '', '\n'))
  );
}

/** Whether a star that begins this line is that of a note to what stands above. */
const isBelowStar = ({ selection: { $from } }: EditorState) =>
  $from
    .node(-1)
    .children.slice(0, $from.index(-1))
    .some((block) => STARRED.test(block.textBetween(0, block.content.size, '\n', '\n')));

/** The bullets above a plus become the signs that they were typed as. */
const showSigns: InputRule['handler'] = ({ state: { doc, schema, tr }, range }) => {
  const $line = doc.resolve(range.from);
  const list = $line.node(-2);
  if (list?.type.name !== 'bulletList' || $line.index(-1) > 0) return;
  let end = $line.end(-2);
  // From the last on, none moves before its turn.
  for (const item of list.children.toReversed()) {
    const start = end - item.nodeSize;
    if (start !== $line.before(-1)) tr.insert(start + 2, schema.text('- '));
    const $start = tr.doc.resolve(start + 1);
    const lines = new NodeRange($start, tr.doc.resolve($start.end()), $start.depth);
    tr.lift(lines, liftTarget(lines) ?? 0);
    end = start;
  }
};

/** A plus is no bullet, and each "-" beside it is a minus, as in any text that is read. */
export const Bullets = BulletList.extend({
  addInputRules() {
    const rules = this.parent?.() ?? [];
    return [
      new InputRule({ find: /^\s*\+\s$/, handler: showSigns }),
      ...rules.map(
        ({ handler, ...rule }) =>
          new InputRule({
            ...rule,
            find: /^\s*[-*]\s$/,
            handler: (typed) => {
              const isNote = typed.match[0].includes('*') && isBelowStar(typed.state);
              return isNote || isBelowSign(typed.state) ? null : handler(typed);
            },
          }),
      ),
    ];
  },
});

/** The ">" of "> 8 points: A" has begun a quote by the time that its figure is typed, which takes that back. */
export const BoundsAsText = Extension.create({
  name: 'boundsAsText',
  addProseMirrorPlugins() {
    const { editor } = this;
    return [
      new Plugin({
        props: {
          handleTextInput(view, _from, _to, text) {
            const isBound =
              /^\d/.test(text) && view.state.selection.$from.node(-1)?.type.name === 'blockquote';
            if (!isBound || !editor.commands.undoInputRule()) return false;
            view.dispatch(view.state.tr.insertText(text));
            return true;
          },
        },
      }),
    ];
  },
});
