import { Editor } from '@tiptap/core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { readDocument } from './document-tree';
import { createEditorExtensions } from './editor-extensions';
import { MarkdownExporter } from './markdown-exporter';
import { outdate, takeOverText } from './take-over-text';

function load(text: string) {
  const editor = new Editor({
    extensions: createEditorExtensions(''),
    content: readDocument(text),
  });
  onTestFinished(() => editor.destroy());
  function press(...keys: string[]): void {
    for (const key of keys)
      editor.view.someProp('handleKeyDown', (take) =>
        take(editor.view, new KeyboardEvent('keydown', { key })),
      );
  }
  function select(words: string): void {
    editor.state.doc.descendants((node, position) => {
      const from = position + (node.text?.indexOf(words) ?? -1);
      if (from >= position) editor.commands.setTextSelection({ from, to: from + words.length });
    });
  }
  return { editor, select, press };
}

const table = (...rows: string[]) => `| To | Price |\n| --- | --- |\n${rows.join('\n')}`;
const letter = (day: number, own = '') => `Dear Bo,\n\nWe met on ${day} May, at noon.${own}\n\nAda`;

test.each([
  [
    'a paragraph of their own',
    letter(3, '\n\nYou signed.'),
    'You signed.',
    letter(4),
    letter(4, '\n\nYou signed.'),
  ],
  ['a line between others that are all written anew', 'Ann\n\nBo\n\nCy', 'Bo', 'Di\n\nEd', 'Di\n\nEd\n\nBo'],
  ['the last paragraph', 'On 3 May.\n\nAda', 'Ada', 'On 4 May.', 'On 4 May.\n\nAda'],
  [
    'words of the line that is changed',
    letter(3),
    ', at noon',
    'Dear Bo,\n\nOK.\n\nWe met on 4 May.\n\nAda',
    'Dear Bo,\n\nOK.\n\nWe met on 4 May, at noon.\n\nAda',
  ],
  [
    'a price, in a table that is sorted',
    table('| Dutch | 14 |', '| German | 14 |'),
    '14',
    table('| German |  |', '| Dutch | 15 |'),
    table('| German | 14 |', '| Dutch | 15 |'),
  ],
  ['a point of a list', '- tea\n- milk\n- jam', 'milk', '- tea\n- \n- ham', '- tea\n- milk\n- ham'],
  ['the only point of a list', '- tea\n\nAda', 'tea', '-\n\nBo', '- tea\n\nBo'],
])(
  'the user can bring back %s after the text was changed elsewhere',
  (_what, text, struck, changed, restored) => {
    const { editor, select } = load(text);
    select(struck);
    editor.commands.deleteSelection();
    const onUpdate = vi.fn();
    editor.on('update', onUpdate);
    takeOverText(editor, changed);
    expect(onUpdate).not.toHaveBeenCalled();
    editor.commands.undo();
    expect(new MarkdownExporter(changed).export(editor)).toBe(restored);
  },
);

test.each([
  ['in an empty line', letter(3), 'noon.', 'Enter', letter(4), letter(4, '\n\nOK')],
  ['behind a blank', letter(3), 'noon.', ' ', letter(4), letter(4, ' OK')],
  [
    'in a row that Tab has added',
    table('| Dutch | 14 |'),
    '14',
    'Tab',
    `New\n\n${table('| Dutch | 15 |')}`,
    `New\n\n${table('| Dutch | 15 |', '| OK |  |')}`,
  ],
])(
  'who is %s goes on there after the text was changed elsewhere',
  (_where, text, words, key, changed, written) => {
    const { editor, select, press } = load(text);
    select(words);
    editor.commands.setTextSelection(editor.state.selection.to);
    if (key === ' ') editor.commands.insertContent(key);
    else press(key);
    takeOverText(editor, changed);
    editor.view.dispatch(editor.state.tr.insertText('OK'));
    expect(new MarkdownExporter(changed).export(editor)).toBe(written);
  },
);

test('a point of a list that was struck with its line comes back in its place', () => {
  const { editor, select, press } = load('- tea\n- milk\n- jam\n\nAda');
  select('milk');
  editor.commands.deleteSelection();
  press('Backspace', 'Backspace');
  takeOverText(editor, '- tea\n- jam\n\nBo');
  while (editor.can().undo()) editor.commands.undo();
  expect(new MarkdownExporter('').export(editor)).toBe('- tea\n- milk\n- jam\n\nBo');
});

test.each([
  ['It is 14 € a page.', '14', '16', 'It is 15 € a page.'],
  ['Please send it today, Bo.', 'send', 'kindly send', 'Could you send it to us, Bo?'],
  ['Dear Bo', 'Bo', 'Bo\n', 'Dear Bo\n\nSee you.'],
])('in %j, an undo leaves what has been changed elsewhere since', (text, words, typed, changed) => {
  const { editor, select, press } = load(text);
  select(words);
  editor.view.dispatch(editor.state.tr.insertText(typed.trim()));
  if (typed.endsWith('\n')) press('Enter');
  takeOverText(editor, changed);
  while (editor.can().undo()) editor.commands.undo();
  expect(new MarkdownExporter(changed).export(editor)).toBe(changed);
});

test('who has emptied a cell that is filled elsewhere stays in it', () => {
  const { editor, select } = load(`${table('| Dutch | 14 |')}\n\nAda`);
  select('14');
  editor.commands.deleteSelection();
  takeOverText(editor, `${table('| Dutch | 15 |')}\n\nAda`);
  expect(editor.state.selection.$head.parent.textContent).toBe('15');
});

test('a word that was still composed when the line was changed elsewhere stands there once', () => {
  const { editor, select } = load('From 3 May: に for Bo');
  select('に');
  const outdated = outdate(editor.state.doc);
  const word = editor.state.tr.insertText('日本');
  outdated.mapping.appendMapping(word.mapping);
  editor.view.dispatch(word);
  takeOverText(editor, 'From 14 June: に for Di\n\nAda', outdated);
  editor.view.dispatch(editor.state.tr.insertText('!'));
  expect(editor.getText()).toBe('From 14 June: 日本! for Di\n\nAda');
});
