/*
 * Selects a price in one editor, carries the selection into a second one holding the revised
 * table, and types over it there, so the exported Markdown shows which row was hit.
 */
import { Editor } from '@tiptap/core';
import { expect, onTestFinished, test } from 'vitest';
import { readDocument } from './document-tree';
import { createEditorExtensions } from './editor-extensions';
import { findSamePlace } from './find-same-place';
import { MarkdownExporter } from './markdown-exporter';

function load(content: string): Editor {
  const editor = new Editor({ extensions: createEditorExtensions(''), content: readDocument(content) });
  onTestFinished(() => editor.destroy());
  return editor;
}

const table = (...rows: string[]) => `| To | Price |\n| --- | --- |\n${rows.join('\n')}`;

test.each([
  ['sorted', table('| Dutch | 0.14 |', '| Hebrew | 0.18 |', '| German | 0.14 |')],
  [
    'followed by a sentence',
    `${table('| German | 0.14 |', '| Dutch | 0.14 |', '| Hebrew | 0.18 |')}\n\nOn Friday.`,
  ],
])('a price that is selected stays so when the table is %s', (_how, revised) => {
  const before = load(table('| German | 0.14 |', '| Dutch | 0.14 |', '| Hebrew | 0.18 |'));
  let from = 0;
  before.state.doc.descendants((node, position) => {
    // German and Dutch both cost 0.14, so only the first match, German's, is kept; 0 can mean
    // unset because text inside a cell never starts there.
    if (node.text === '0.14' && !from) from = position;
  });
  before.commands.setTextSelection({ from, to: from + 4 });
  const after = load(revised);
  const selection = findSamePlace(before.state, after.state.doc);
  // Had only a caret come back, 0.15 would land beside the old price instead of replacing it.
  after.view.dispatch(after.state.tr.setSelection(selection).insertText('0.15'));
  const saved = new MarkdownExporter('').export(after);
  expect(saved).toMatch(/\| German \| 0\.15 +\|/);
  expect(saved).toMatch(/\| Dutch +\| 0\.14 +\|/);
});
