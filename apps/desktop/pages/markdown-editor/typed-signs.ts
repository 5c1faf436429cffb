import { Extension, InputRule, wrappingInputRule } from '@tiptap/core';
import { BulletList } from '@tiptap/extension-list';
import { NodeRange, type NodeType, type ResolvedPos } from '@tiptap/pm/model';
import { type EditorState, Plugin, Selection } from '@tiptap/pm/state';
import { liftTarget } from '@tiptap/pm/transform';

const ENDS_WITH_SIGNED_LINE = /(?:^|\n)[-+]\s.*$/;
const ENDS_WITH_NUMBERED_LINE = /(?:^|\n)\d+\.\s.*$/;

/** Whether the line above has kept its sign, as this one then does. */
function isBelowSign({ selection: { $from } }: EditorState, signedLine = ENDS_WITH_SIGNED_LINE): boolean {
  const above = $from.node(-1).children.slice(0, $from.index(-1));
  const text = above.findLast(({ content }) => content.size > 0);
  return text?.type.name === 'paragraph' && signedLine.test(text.textBetween(0, text.content.size, '', '\n'));
}

/** A point with a sign or number of its own becomes a line of text. Those above and below it stay as they are. */
function leaveList({ tr }: EditorState, $line: ResolvedPos): void {
  const { type, attrs, childCount } = $line.node(-2);
  const index = $line.index(-2);
  if (index + 1 < childCount)
    tr.split($line.after(-1), 1, [{ type, attrs: { ...attrs, start: attrs.start + index } }]);
  const $start = tr.doc.resolve($line.start(-1));
  const lines = new NodeRange($start, tr.doc.resolve($start.end()), $start.depth);
  tr.lift(lines, liftTarget(lines) ?? 0);
}

const isNumber = (mark: string) => /^\d/.test(mark);

/**
 * Who types a mark where the list has just set one means their own. One that fits takes its place, and any other makes the line
 * text, as in "1. Stunde: Test" above "3. Stunde: Sport" and "- far" above "+ cheap".
 */
const takeMark = new InputRule({
  find: /^\s*([-+*]|\d+\.)\s$/,
  handler({ state, range, match: [typed, mark = ''] }) {
    const $line = state.doc.resolve(range.from);
    const list = $line.node(-2);
    const index = $line.index(-2);
    const isOwn = list?.type.name === (isNumber(mark) ? 'orderedList' : 'bulletList');
    if (!isOwn || index === 0 || list.child(index).textContent !== typed) return;
    // As in "1. 3. Mai" above "2. 5. Mai".
    const [, above] = /^([-+*]|\d+\.)\s/.exec(list.child(index - 1).textContent) ?? [];
    if (above && isNumber(above) === isNumber(mark)) return;
    const fits = isNumber(mark) ? Number.parseInt(mark, 10) === list.attrs.start + index : mark !== '+';
    if (fits) state.tr.delete(range.from, range.to);
    else leaveList(state, $line);
  },
});

/** A list begins with 1. Any other number is the day of a date, and the next line would get the day after. */
export const numberRules = (type: NodeType): InputRule[] => {
  const { handler, ...rule } = wrappingInputRule({ find: /^1\.\s$/, type, joinPredicate: () => false });
  return [
    takeMark,
    new InputRule({
      ...rule,
      handler: (typed) => (isBelowSign(typed.state, ENDS_WITH_NUMBERED_LINE) ? null : handler(typed)),
    }),
  ];
};

/** As in any text that is read, a single line with a star is a note, such as "* until May". Two are a list. */
const takeSecondStar = (type: NodeType) =>
  new InputRule({
    find: /^\s*\*\s$/,
    handler({ state: { tr, schema }, range }) {
      const $line = tr.doc.resolve(range.from);
      const above = $line.node(-1).maybeChild($line.index(-1) - 1);
      const [mark] = /^\s*\*\s/.exec(above?.textContent ?? '') ?? [];
      if (!mark || above?.type !== $line.parent.type) return;
      const lines = [above.cut(mark.length), $line.parent.cut(range.to - $line.start())];
      const points = lines.map((line) => schema.node('listItem', null, line));
      const start = $line.before() - above.nodeSize;
      tr.replaceWith(start, $line.after(), type.create(null, points));
      tr.setSelection(Selection.near(tr.doc.resolve(start + 1 + Number(points[0]?.nodeSize))));
    },
  });

/** A plus is no bullet, and each "-" beside it is a minus. */
export const Bullets = BulletList.extend({
  addInputRules() {
    const rules = this.parent?.() ?? [];
    return [
      takeSecondStar(this.type),
      ...rules.map(
        ({ handler, ...rule }) =>
          new InputRule({
            ...rule,
            find: /^\s*-\s$/,
            handler: (typed) => (isBelowSign(typed.state) ? null : handler(typed)),
          }),
      ),
    ];
  },
});

/** The ">" of "> 8 points: A" and "> £900" has begun a quote by the time that the figure is typed, which takes that back. */
export const BoundsAsText = Extension.create({
  name: 'boundsAsText',
  addProseMirrorPlugins() {
    const { editor } = this;
    return [
      new Plugin({
        props: {
          handleTextInput(view, _from, _to, text) {
            const isBound =
              /^[\d\p{Sc}]/u.test(text) && view.state.selection.$from.node(-1)?.type.name === 'blockquote';
            if (!isBound || !editor.commands.undoInputRule()) return false;
            view.dispatch(view.state.tr.insertText(text));
            return true;
          },
        },
      }),
    ];
  },
});
