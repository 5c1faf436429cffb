/*
 * Lets a copied selection keep the numbers and boxes that it shows, in HTML and in plain text. The
 * view calls `transformCopied` first, which notes in the serializer the number of a line that is
 * selected as a whole; the HTML and the text are made after that and both read it. The field is
 * therefore shared state, valid for the latest copy and dependent on this order.
 */
import { Extension } from '@tiptap/core';
import { DOMSerializer, type Fragment, type Node, Slice } from '@tiptap/pm/model';
import { type EditorState, Plugin } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { boxSign, findWords } from '../rich-content/markdown/box-signs';
import { keepTexts } from '../rich-content/table/copied-cells';
import { numbersOf } from './document-tree';
import { linkTargetOf } from './link-targets';

/** The lines that are copied keep the numbers that they have in their lists. */
function withOwnNumbers(slice: Slice, { state }: EditorView): Slice {
  const { $from } = state.selection;
  // Follows the left edge of the slice, level by level beside the start of the selection. Only
  // there can a list be cut at its beginning: copied from the second point of a list that starts
  // at 5, it gets the start 6. It stops where the slice and the document no longer have the same
  // type.
  function numberFirst(content: Fragment, depth: number): Fragment {
    const first = content.firstChild;
    if (!first || depth > $from.depth || first.type !== $from.node(depth).type) return content;
    const { attrs, type, marks } = first;
    const start =
      type.name === 'orderedList' ? { start: numbersOf($from.node(depth))[$from.index(depth)] } : {};
    const copy = type.create({ ...attrs, ...start }, numberFirst(first.content, depth + 1), marks);
    return content.replaceChild(0, copy);
  }
  return new Slice(numberFirst(slice.content, 1), slice.openStart, slice.openEnd);
}

/** Of the one line that is selected as a whole. With a part of it go only words. */
function numberOfLine({ selection: { $from, $to } }: EditorState): string {
  // Counted from the paragraph, -1 is the item and -2 the list. A paragraph at the top of the
  // document has neither, hence the optional access below.
  const list = $from.node(-2);
  const isNumbered = list?.type.name === 'orderedList' && $from.index(-1) === 0;
  // The end is held against the block of `$from`, so a selection that runs on into another block
  // is not whole.
  const isWhole = $from.pos === $from.start() && $to.pos === $from.end();
  return isNumbered && isWhole ? `${numbersOf(list)[$from.index(-2)]}. ` : '';
}

class OwnSerializer extends DOMSerializer {
  numberOfLine = '';

  override serializeFragment(...[fragment, options, target]: Parameters<DOMSerializer['serializeFragment']>) {
    const page = super.serializeFragment(fragment, options, target);
    // It calls itself for what a block holds.
    const tasks = target ? [] : page.querySelectorAll<HTMLElement>('[data-type="taskItem"]');
    // The signs go into the page made for this copy, not into the editor. The outermost call, the
    // one without a target, sets them once all nested items stand in the page; set in the inner
    // calls too, they would be doubled.
    for (const task of tasks) findWords(task)?.insertData(0, boxSign(task.dataset.checked === 'true'));
    if (target) return page;
    keepTexts(page);
    if (this.numberOfLine) {
      const number = document.createElement('span');
      number.dataset.numberOfLine = '';
      number.textContent = this.numberOfLine;
      page.firstChild?.insertBefore(number, page.firstChild.firstChild);
    }
    return page;
  }
}

const isStruck = (node: Node | null) => node?.marks.some(({ type }) => type.name === 'strike') ?? false;

function writeWords(block: Node): string {
  const words = block.children.map((node, index) => {
    const written = node.type.name === 'hardBreak' ? '\n' : (node.attrs.source ?? node.text);
    // The signs stand at the ends of a struck run, not around each node: an italic "or" and a
    // plain " attic", both struck, give "~~or attic~~".
    const markBeside = (next: number) => (isStruck(node) && !isStruck(block.maybeChild(next)) ? '~~' : '');
    const text = markBeside(index - 1) + written + markBeside(index + 1);
    const link = node.marks.find(({ type }) => type.name === 'link');
    // A link that covers several nodes has its address written once, after the last of them.
    const goesOn = link?.isInSet(block.maybeChild(index + 1)?.marks ?? []);
    const target = goesOn ? '' : linkTargetOf(node);
    return target ? `${text} (${target})` : text;
  });
  return words.join('');
}

function markOf(block: Node, index: number, list?: Node): string {
  if (block.type.name === 'taskItem') return boxSign(block.attrs.checked);
  if (block.type.name !== 'listItem') return '';
  return list?.type.name === 'orderedList' ? `${numbersOf(list)[index]}. ` : '- ';
}

const SEPARATORS: Record<string, string> = { tableRow: '\t', table: '\n', listItem: '\n', taskItem: '\n' };

/** As they read, for a program that knows no formatting. */
function writeBlocks(blocks: readonly Node[], parent?: Node): string {
  const texts = blocks.map((block, index) => {
    const text = block.isTextblock ? writeWords(block) : writeBlocks(block.children, block);
    const mark = markOf(block, index, parent);
    // Further lines are indented by the width of the mark, so what stands below "7. " gets three
    // blanks. An empty line gets none.
    return mark + text.replace(/\n(?=.)/g, `\n${' '.repeat(mark.length)}`);
  });
  const isList = parent?.type.name.endsWith('List');
  return texts.join(isList ? '\n' : (SEPARATORS[parent?.type.name ?? ''] ?? '\n\n'));
}

/** What is selected within an item or a cell is only words of it. */
function findOnlyLine([block, ...others]: readonly Node[]): Node | undefined {
  if (others.length > 0) return undefined;
  return !block || block.isTextblock ? block : findOnlyLine(block.children);
}

/**
 * A single line goes without the bullet or box of its item and has only the number noted before
 * the copy, if there is one. Where blocks part or stand side by side, `writeBlocks` adds the
 * marks.
 */
function writeText({ content: { content: blocks } }: Slice, number: string): string {
  const line = findOnlyLine(blocks);
  return line ? number + writeWords(line) : writeBlocks(blocks);
}

/** What is copied says elsewhere what it said here. */
export const CopiedForm = Extension.create({
  name: 'copiedForm',
  addProseMirrorPlugins() {
    const { schema } = this.editor;
    const serializer = new OwnSerializer(
      DOMSerializer.nodesFromSchema(schema),
      DOMSerializer.marksFromSchema(schema),
    );
    return [
      new Plugin({
        props: {
          transformCopied(slice, view) {
            serializer.numberOfLine = numberOfLine(view.state);
            return withOwnNumbers(slice, view);
          },
          clipboardSerializer: serializer,
          clipboardTextSerializer: (slice) => writeText(slice, serializer.numberOfLine),
        },
      }),
    ];
  },
});
