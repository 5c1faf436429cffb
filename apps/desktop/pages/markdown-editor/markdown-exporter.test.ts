/*
 * Makes random edits in an editor, exports the document and reads the export back, which must give
 * the same HTML. One editor serves all rounds, while each round has its own exporter for the
 * starting text. The draws come from a fixed seed, so a failing round can be repeated.
 */
import { Editor } from '@tiptap/core';
import { expect, onTestFinished, test } from 'vitest';
import { readDocument } from './document-tree';
import { createEditorExtensions } from './editor-extensions';
import { MarkdownExporter } from './markdown-exporter';

const TEXT =
  'Ann: calm\n\nBo: late\n\n\n- tea\n- jam\n\n1. one\n2. two\n\n| a | b |\n| - | - |\n| 1 | 2 |\n\n> quote\n\n# Head\nText *here*\n\n    code\n\n```\nopen';

test('whichever blocks are added, deleted and edited, the text reads as it is shown', () => {
  const editor = new Editor({ extensions: createEditorExtensions('') });
  onTestFinished(() => editor.destroy());
  const { schema } = editor;
  const show = (text: string) =>
    editor.view.dispatch(
      editor.state.tr.replaceWith(
        0,
        editor.state.doc.content.size,
        schema.nodeFromJSON(readDocument(text)).content,
      ),
    );
  // Two lists that touch are one in Markdown, which has no empty lines.
  const read = () => editor.getHTML().replace(/<p><\/p>|<\/([uo]l)><\1[^>]*>/g, '');
  let state = 5;
  /** The same in each run. */
  function below(limit: number): number {
    // The first draw is 5 * 48271 = 241355, which modulo 3 is 2, so round 0 makes 1 + 2 = 3 edits.
    // The product stays below 2^53 and is therefore exact.
    state = (state * 48_271) % 2_147_483_647;
    return state % limit;
  }
  for (let round = 0; round < 200; round++) {
    show(TEXT);
    const exporter = new MarkdownExporter(TEXT);
    for (let steps = 1 + below(3); steps > 0; steps--) {
      const { doc, tr } = editor.state;
      const index = below(doc.childCount);
      const node = doc.child(index);
      // The position before the block: "Ann: calm" has 9 characters and a node size of 11, so a
      // block after it starts at 11.
      const start = doc.children.slice(0, index).reduce((size, { nodeSize }) => size + nodeSize, 0);
      const line = schema.node('paragraph', null, schema.text(below(2) ? `New ${round}` : 'Ann: calm'));
      if (below(3) === 0 && doc.childCount > 2) tr.delete(start, start + node.nodeSize);
      else if (node.isTextblock && below(2)) tr.insertText('x', start + 1);
      else tr.insert(start, line);
      editor.view.dispatch(tr);
    }
    // Must be read before show(saved) replaces the document in the same editor.
    const shown = read();
    const saved = exporter.export(editor);
    show(saved);
    expect(read(), saved).toBe(shown);
  }
});
