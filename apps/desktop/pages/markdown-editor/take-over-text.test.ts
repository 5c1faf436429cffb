/*
 * Checks what happens to an open document when its text is replaced from elsewhere through
 * takeOverText. One test goes from each sample text to each other one and expects the exact
 * Markdown back. The others let the user act first, then take over a changed text, and look at
 * whether the caret and the undo history still lead to the right place.
 */
import { Editor } from '@tiptap/core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { readDocument } from './document-tree';
import { createEditorExtensions } from './editor-extensions';
import { MarkdownExporter } from './markdown-exporter';
import { takeOverText } from './take-over-text';

function load(text: string) {
  const editor = new Editor({ extensions: createEditorExtensions(''), content: readDocument(text) });
  onTestFinished(() => editor.destroy());
  function select(words: string): void {
    editor.state.doc.descendants((node, position) => {
      // Without a match this is position - 1, which the next line turns down. In letter(3),
      // "noon." begins 20 characters into a text at position 11, so 31 to 36 is selected. If
      // several texts match, the last one wins.
      const from = position + (node.text?.indexOf(words) ?? -1);
      if (from >= position) editor.commands.setTextSelection({ from, to: from + words.length });
    });
  }
  return { editor, select };
}

const table = (...rows: string[]) => `| To | Price |\n| --- | --: |\n${rows.join('\n')}`;

const TEXTS = [
  '',
  'Dear Bo,\n\nWe met on 3 May, at noon.\n\nAda',
  'Dear Bo,\n\nOK.\n\nWe met on **4 May**, at noon.\n\nAda\n\nAda',
  '# To buy\n\n- tea\n- milk\n  - 2 l\n- jam',
  '# To buy\n\n- tea\n- oat milk\n  - 2 l\n  - 3 l\n- ham\n\n> Soon',
  '## To buy\n\n1. tea\n2. jam\n\n- [ ] milk\n- [x] ham',
  `${table('| Dutch | 14 |', '| German | 14 |')}\n\nAda`,
  `${table('| German | 15 |', '| Dutch | 14 |', '| Hebrew | 18 |')}`,
  '```js\nlet a;\n```\n\nAda',
  '```js\nlet b;\n\nlet c;\n```\n\n---\n\nAda',
];

test.each(TEXTS)('any text that was changed elsewhere is shown as it now reads: %j', (after) => {
  // Ten texts make 100 pairs, among them each text with itself, where nothing may change.
  for (const before of TEXTS) {
    const { editor } = load(before);
    const onUpdate = vi.fn();
    editor.on('update', onUpdate);
    takeOverText(editor, after);
    expect(new MarkdownExporter(after).export(editor)).toBe(after);
    expect(onUpdate).not.toHaveBeenCalled();
  }
});

const letter = (day: number, own = '') => `Dear Bo,\n\nWe met on ${day} May, at noon.${own}\n\nAda`;

test.each([
  ['in an empty line', letter(3), 'noon.', 'Enter', letter(4), letter(4, '\n\nOK')],
  ['behind a blank', letter(3), 'noon.', ' ', letter(4), letter(4, ' OK')],
  ['in a point of a list', '- tea\n- milk', 'milk', ' ', '- ham\n- tea\n- milk', '- ham\n- tea\n- milk OK'],
  [
    'in a row that Tab has added',
    table('| Dutch | 14 |'),
    '14',
    'Tab',
    `New\n\n${table('| Dutch | 14 |')}`,
    `New\n\n${table('| Dutch | 14 |', '| OK |  |')}`,
  ],
])(
  'who is %s goes on there after the text was changed elsewhere',
  (_where, text, words, key, changed, written) => {
    const { editor, select } = load(text);
    select(words);
    // The caret goes behind the words, as typing over a selection would replace them.
    editor.commands.setTextSelection(editor.state.selection.to);
    if (key === ' ') editor.commands.insertContent(key);
    else
      editor.view.someProp('handleKeyDown', (take) =>
        take(editor.view, new KeyboardEvent('keydown', { key })),
      );
    // What the key has left, an empty line, a blank at the end or an empty row, is not in the
    // Markdown. The take-over must leave it standing, or "OK" would land elsewhere.
    takeOverText(editor, changed);
    editor.view.dispatch(editor.state.tr.insertText('OK'));
    expect(new MarkdownExporter(changed).export(editor)).toBe(written);
  },
);

test('the user can bring back what they have struck after another paragraph was changed elsewhere', () => {
  const { editor, select } = load(letter(3, '\n\nYou signed.'));
  select('You signed.');
  // The emptied paragraph stays behind, and the take-over passes over it, so there is still a
  // place for the words to return to.
  editor.commands.deleteSelection();
  takeOverText(editor, letter(4));
  // A single undo brings back the words but not the old day: the result has both "You signed." and
  // 4 May.
  editor.commands.undo();
  expect(new MarkdownExporter('').export(editor)).toBe(letter(4, '\n\nYou signed.'));
});
