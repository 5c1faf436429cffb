/*
 * Fills an editor with random documents, saves each as Markdown, opens that Markdown again and
 * compares the lines of text together with what they stand in. The generator starts from a fixed
 * seed and mixes nested lists, tables, quotes and headings with signs that Markdown could take for
 * markup. Each reopened document then gets one small edit and goes the same way again, with an
 * exporter that was given the saved text. One editor serves all rounds, so opening a text replaces
 * what was there.
 */
import { Editor, type JSONContent } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { expect, onTestFinished, test } from 'vitest';
import { readDocument } from './document-tree';
import { createEditorExtensions } from './editor-extensions';
import { MarkdownExporter } from './markdown-exporter';

const PIECES =
  'Miete rent 12 1.5 1,200 größer שלום مرحبا 日本語 Привет 😀 * _ # | < > $ \\ & ` ~ [ ] ( ) + - . € „ “ ** __ ~~ &amp; <b> <br> <name> [x] ]( [1]: ![ ``` --- 1. 2) 15. 3*4 5~10 ~5 C:\\_a ._a \\a_b *.* me@a.example \\n \\*'.split(
    ' ',
  );
const MARKS = ['bold', 'italic', 'strike'];

/** The same documents in each run. */
function createWriter(seed: number) {
  let state = seed;
  function below(limit: number): number {
    // The product stays below 2^53, so the remainder is exact. A seed of 0 would give nothing but
    // 0. From 7 comes 7 * 48271 = 337897, and below(3) is then 1.
    state = (state * 48_271) % 2_147_483_647;
    return state % limit;
  }
  const some = <T>(make: () => T, limit = 3): T[] => Array.from({ length: 1 + below(limit) }, make);
  // The letter in front keeps a text from beginning with a sign or blank. With one blank or none
  // after a piece, signs also touch their neighbours.
  const words = () => `a${some(() => PIECES[below(PIECES.length)] + ' '.repeat(below(2)), 4).join('')}`;
  const text = (): JSONContent => ({
    type: 'text',
    text: words(),
    marks: MARKS.filter(() => below(9) === 0).map((type) => ({ type })),
  });
  const line = (type = 'paragraph'): JSONContent => ({ type, content: some(text) });
  const row = (type: string) => ({
    type: 'tableRow',
    content: [0, 1].map(() => ({ type, content: [line()] })),
  });
  function block(depth = 0): JSONContent {
    const item = (type: string) => ({ type, content: [line(), ...(below(3) ? [] : [block(depth + 1)])] });
    // At depth 3 only 0 and 1 can come up, a table or a paragraph. Neither calls block again, so
    // the nesting ends.
    switch (below(depth < 3 ? 8 : 2)) {
      case 0:
        return { type: 'table', content: [row('tableHeader'), ...some(() => row('tableCell'))] };
      case 2:
        return line('heading');
      case 3:
        return { type: 'bulletList', content: some(() => item('listItem')) };
      case 4:
        return { type: 'taskList', content: some(() => item('taskItem')) };
      case 5:
        return {
          type: 'orderedList',
          attrs: { start: 1 + below(12) },
          content: some(() => item('listItem')),
        };
      case 6:
        return { type: 'blockquote', content: some(() => line()) };
      default:
        return line();
    }
  }
  // Two lists that touch are one in Markdown.
  return () => ({ type: 'doc', content: some(() => [block(), line()]).flat() });
}

/** A line for each line and cell. */
function linesOf(doc: Node): string[] {
  const lines: string[] = [];
  doc.descendants((node, _position, parent) => {
    // With the parent's name, a paragraph that slipped out of its list or cell shows up even if
    // its words are intact.
    if (node.isTextblock) lines.push(`${parent?.type.name}: ${node.textContent.replace(/\s+/g, ' ').trim()}`);
  });
  return lines;
}

test('what is written in the editor reads the same after it was saved and opened again, twice', () => {
  const editor = new Editor({ extensions: createEditorExtensions('') });
  onTestFinished(() => editor.destroy());
  const { schema } = editor;
  function show(content: JSONContent): Node {
    const doc = schema.nodeFromJSON(content);
    editor.view.dispatch(editor.state.tr.replaceWith(0, editor.state.doc.content.size, doc.content));
    return editor.state.doc;
  }
  const open = (markdown: string) => show(readDocument(markdown));
  const write = createWriter(7);
  for (let count = 0; count < 60; count++) {
    const written = linesOf(show(write()));
    const saved = new MarkdownExporter('').export(editor);
    expect(linesOf(open(saved)), saved).toEqual(written);

    const exporter = new MarkdownExporter(saved);
    // Each document ends with a paragraph, so one position before the end of the content is still
    // inside it, behind its last word.
    editor.view.dispatch(editor.state.tr.insertText('5', editor.state.doc.content.size - 1));
    // Must be read before open() puts the saved text in place of this document.
    const edited = linesOf(editor.state.doc);
    const savedAgain = exporter.export(editor);
    expect(linesOf(open(savedAgain)), savedAgain).toEqual(edited);
  }
});
