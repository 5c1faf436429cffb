/*
 * Runs whole editors, with the extensions that the application gives them, against texts that are
 * read, typed, pasted, copied and saved. Most tests load Markdown, change the document by a
 * command or an event, and compare what a `MarkdownExporter` writes, often also what that text
 * reads as afterwards. Positions are those of ProseMirror, where each start and end of a node
 * counts as one, so many numbers below depend on the exact text that is loaded. The helpers
 * `type`, `typeLines`, `addWord` and `copyFrom` imitate what a user does.
 */
import { inMailMarkdown } from '@ostral/core/markdown/standard-markdown';
import { Editor } from '@tiptap/core';
import { closeHistory } from '@tiptap/pm/history';
import { expect, onTestFinished, test, vi } from 'vitest';
import { installBridge } from '../bridge-client/bridge.fixture';
import { readDocument } from './document-tree';
import { createEditorExtensions } from './editor-extensions';
import { MarkdownExporter } from './markdown-exporter';

/**
 * The content goes through `readDocument`, so each test that loads a text tests reading as well.
 * The editor is destroyed when the test ends, whether it passes or not.
 */
function load(content: string): Editor {
  const editor = new Editor({ extensions: createEditorExtensions(''), content: readDocument(content) });
  onTestFinished(() => editor.destroy());
  return editor;
}

// These texts are already in the form that the exporter writes, so reading and writing must give
// back each letter. They pair signs that need an escape with the same signs where none is needed,
// as in "Not \*bold\*" beside "snake_case, 1 < 2 > 0".
test.each([
  '| x | y |\n| --- | --- |\n| a \\| b | **c** |',
  '# Invoice \\#',
  '# Title\n\n- [x] done\n- [ ] open\n\n> quote\n\n```ts\nconst a = 1;\n```',
  '````md\n```js\na_b*[0] & <b> \\\\\n```\n````\n\nAfter',
  'See ![chart](a.png), [the docs](https://example.com), [prices.md](prices.md) and [a.example](http://a.example).',
  'Open https://example.com/a_b?c=1&d=2 now',
  'Q&A on snake_case, 1 < 2 > 0, ~5 [draft] at me@example.com',
  'Not \\*bold\\*',
  'Liebe Kolleg\\*innen, liebe Student\\*innen: **2*3** m',
  'Si&#x65;*ben*&#x7a;ig, **two\nlines** with\n![a](b.png)',
  'Ask <a href="https://a.example/b_c">*us*</a> at http://localhost:3000',
  '- one\n\n- two\n  - three',
  '\\- [ ] no task',
  'It takes 5~10 minutes and 20~30 ~~more~~',
  '\\# no heading\n\\- no item\n\n1986\\. A year\n\n# 1. Begin',
  'Greet with "Hi <name>," and <b>never</b> <br> List<T>',
  '- [[wiki]] in C:\\Users\\ada, ~/notes and *.ts\n- _private',
  '1. Run\n   ```sh\n   npm test\n   ```\n2. Read\n   | a | b |\n   | --- | --- |\n   | 1 | 2 |',
  '1. [ ] **open**\n2. [x] done\n   - [x] too',
  '1. [x] done\n\n   More',
  '- [x] done\n- [ ]\n- [ ] open\n  - [ ]',
  '0. Plan\n1. Start\n   - now',
  'See [the **docs**][1], 5 [1][2] and net[^n]\n\n[1]: https://a.example/b_c "Docs"\n\n[2]: /b\n\n[^n]: *all*',
])('writes %j as it was read', (markdown) => {
  expect(new MarkdownExporter('').export(load(markdown))).toBe(markdown);
});

test.each([
  [2, '1. Reply\n2. Then:\n   - this', 8, '1. Reply\n\n   Now.\n2. Then:\n   - this'],
  [1, '- One\n- Two', 3, '- Now.One\n- Two'],
])('%i line breaks that leave a line blank leave the list %j whole', (count, markdown, position, written) => {
  const editor = load(markdown);
  const breaks = '<br>'.repeat(count);
  // In the first case 8 is the end of "Reply": list, item and paragraph take up 0 to 2, and the
  // word 3 to 7. Two breaks there make an empty line, so "Now." becomes a paragraph of the same
  // item. In the second, 3 is the start of "One", and a break before the first words of a block is
  // dropped.
  editor.commands.insertContentAt(position, `${breaks}Now.`);
  expect(new MarkdownExporter('').export(editor)).toBe(written);
});

// The rest is full of spellings that the exporter would not choose itself, such as a heading
// underlined with "=", bullets with "*" and "__two__". They come back unchanged only if untouched
// blocks are taken from the text that was read.
test('an edit leaves the other blocks as they were written', () => {
  const rest =
    '\n\n\nTitle\n=====\nBuy:\n* one &amp; __two__\n* three\n\n> 5?\nno\n\n>\n> 6?\n\n1. June\n\n15. May\n\n| a | b |\n|:--|--:|\n| 1 | 2 |\n\n- [x] done\n';
  const editor = load(`Old${rest}`);
  const exporter = new MarkdownExporter(`Old${rest}`);
  editor.view.dispatch(editor.state.tr.insertText('Not *new* <yet>, ', 1));
  expect(exporter.export(editor)).toBe(`Not \\*new\\* <yet>, Old${rest}`);
  // Taking off the last block leaves the position behind the table. Four steps back lead over the
  // ends of table, row, cell and paragraph, to just behind the "2", so a typed 3 gives "23".
  const cell = editor.state.doc.content.size - editor.state.doc.lastChild!.nodeSize - 4;
  editor.view.dispatch(editor.state.tr.insertText('3', cell));
  expect(exporter.export(editor)).toContain('| 1 | 23 |');
  // With the 3 gone the table holds what was read, and its first spelling, with "|:--|--:|", has
  // to come back as well.
  editor.view.dispatch(editor.state.tr.delete(cell, cell + 1));
  expect(exporter.export(editor)).toBe(`Not \\*new\\* <yet>, Old${rest}`);
});

function addWord(text: string) {
  const editor = load(text);
  const exporter = new MarkdownExporter(text);
  let end = 0;
  editor.state.doc.descendants((node, position) => {
    // The end of the text node that closes with "here", so that the added word gets the marks and
    // the block of that node.
    if (node.text?.endsWith('here')) end = position + node.nodeSize;
  });
  editor.view.dispatch(editor.state.tr.insertText(' now', end));
  return { editor, saved: exporter.export(editor) };
}

// Each text has neighbours that could merge or change once one block is written anew: lists with
// different bullets in a row, numbers that do not follow each other, items set four blanks in, or
// tables inside items.
test.each([
  'Cash:\n\n- 45.50 fuel\n\n- 12 ink\n\n- 3 pens here\n\n+ 1200 sales',
  '15. May: offer here\n1. June: rent\n\n30. June: end\n\n* until July',
  'Buy:\n\n* 2 eggs\n* 3*4 mugs\n\n- [x] milk here\n- [ ] jam',
  '* Food\n    * milk\n    * eggs here\n* Mugs &amp; __pots__',
  '1. Hall here\n    - tiles\n1. Bath\n    - sink',
  '1. Hall\n\n2. Bath here\n\n    - sink\n    - tap\n\n3. Loft',
  '1. Hall\n    - tiles\n1. Bath\n\n    | Tap | 12 |\n    | --- | --- |\n    | Mug | 6 |\n\n1. Loft here',
  '# Shop here\nPrices:\n|Mug  | 12|\n|:--|--:|\n|Pot|6 |',
  '1. Hall\n    | Tap | 12 |\n    | --- | --- |\n    | Mug | 6 here |\n\n1. Bath',
  '2.\n   Rent\n\n5. Ink here',
])('%j reads the same once a word is added', (text) => {
  const { editor, saved } = addWord(text);
  // The saved text may be spelled differently from the first one. What counts is that reading it
  // gives the blocks that the editor shows.
  expect(load(saved).getHTML()).toBe(editor.getHTML());
});

test('tables that are edited once the blocks above them are deleted stay tables', () => {
  const table = '| a | b |\n| --- | --- |\n| 1 | 2 |';
  const text = `- milk\n- eggs\n- tea\n\n${table}\n> 75?\n\n${table}`;
  const editor = load(text);
  const exporter = new MarkdownExporter(text);
  for (const index of [0, 1]) {
    // For index 0 the `&&` gives 0, and the list at the top is deleted. For index 1 the first
    // table is now on top, so its size is where the quote begins that goes next.
    const start = index && Number(editor.state.doc.firstChild?.nodeSize);
    editor.view.dispatch(editor.state.tr.delete(start, start + editor.state.doc.child(index).nodeSize));
    // The table moves up to `start` when the block before it is gone. Four steps in, through
    // table, row, cell and paragraph, is the start of its first heading, so "a" becomes "3a".
    editor.view.dispatch(editor.state.tr.insertText('3', start + 4));
  }
  const edited = table.replace('a', '3a');
  expect(exporter.export(editor)).toBe(`${edited}\n\n${edited}`);
});

test('a text with math in the form that models write has the same blocks', () => {
  const lines = [...load('So \\(x\\):\n____\nAda\n\n- 12. Mai').view.dom.children];
  // `textContent` leaves out line breaks, hence the joined first line. It also leaves out the
  // number of a list, so "12. Mai" shows that the date stayed text within its point and began no
  // list there.
  expect(lines.map(({ textContent }) => textContent)).toEqual(['So $$x$$:____Ada', '12. Mai']);
});

test('what is added below code that nothing ends stands below it', () => {
  const text = 'Run:\n```sh\nls';
  const editor = load(text);
  const exporter = new MarkdownExporter(text);
  const line = editor.schema.node('paragraph', null, editor.schema.text('Bye'));
  editor.view.dispatch(editor.state.tr.insert(editor.state.doc.content.size, line));
  // The fence has to be closed before "Bye" is added, or the new line would be read as code.
  expect(exporter.export(editor)).toBe('Run:\n```sh\nls\n```\n\nBye');
});

test('letters typed into a long table are saved without delay', { timeout: 30_000 }, () => {
  const table = `| a | b |\n| --- | --: |\n${'| 2*3 m | Ada_ |\n'.repeat(300)}`.trim();
  const editor = load(table);
  const exporter = new MarkdownExporter('');
  expect(exporter.export(editor)).toBe(table);
  for (let count = 1; count <= 100; count++) {
    // Position 16 is the start of the first cell below the headings, so each x goes in front of
    // those before it. One letter changes one of 301 rows, and the whole table is exported after
    // each of the 100.
    editor.view.dispatch(editor.state.tr.insertText('x', 16));
    // `replace` with a string changes the first match alone, which is the row that was typed into.
    expect(exporter.export(editor)).toBe(table.replace('2*3', `${'x'.repeat(count)}2*3`));
  }
});

test('pasted lines stay lines and text, and a blank one parts paragraphs', () => {
  const editor = load('');
  editor.view.pasteText('- [ ] a\r\n    - b\r\n \r\n\r\n3. May\r\n1. June\r\n*Name\r\n*Town');
  const saved = new MarkdownExporter('').export(editor);
  // Two blanks before a line end keep the lines of one paragraph apart. The line with a single
  // blank and the empty one after it make one gap, and the indent of "- b" is gone. Signs that
  // would begin a list are escaped, while "*Name" has no blank after its sign and needs nothing.
  expect(saved).toBe('\\- [ ] a  \n\\- b\n\n3\\. May  \n1\\. June  \n*Name  \n*Town');
  expect(load(saved).getHTML()).toBe('<p>- [ ] a<br>- b</p><p>3. May<br>1. June<br>*Name<br>*Town</p>');
});

test.each(['A. Lovelace', 'a) Rent\nb) Hall', '5. Mai'])(
  '%j is pasted as text, also into a sentence',
  (text) => {
    const editor = load('Ask now');
    // Position 5 is just before "now": the four characters of "Ask " take up 1 to 4.
    editor.commands.setTextSelection(5);
    const clipboardData = { getData: (type: string) => (type === 'text/plain' ? text : '') };
    // The event carries the same text as the first argument, for handlers that look into the
    // clipboard themselves.
    editor.view.pasteText(text, Object.assign(new Event('paste'), { clipboardData }) as ClipboardEvent);
    // The separator would show up as "|" if the pasted text had split the sentence into blocks.
    expect(editor.getText({ blockSeparator: '|' })).toBe(`Ask ${text}now`);
  },
);

/**
 * Offers each character to the handlers of text input first, as the view does for a real key,
 * since input rules live there. Only what none of them takes is inserted plainly. The selection is
 * read anew for each character, because the one before has moved it or changed the block.
 */
function type(editor: Editor, text: string): void {
  for (const key of text) {
    const insert = () => editor.state.tr.insertText(key);
    const { from, to } = editor.state.selection;
    if (!editor.view.someProp('handleTextInput', (take) => take(editor.view, from, to, key, insert)))
      editor.view.dispatch(insert());
  }
}

/** Each "|" is a press on Enter. */
function typeLines(editor: Editor, lines: string): void {
  for (const [index, line] of lines.split('|').entries()) {
    if (index)
      editor.view.someProp('handleKeyDown', (take) =>
        take(editor.view, new KeyboardEvent('keydown', { key: 'Enter' })),
      );
    type(editor, line);
  }
}

test('a typed 1 begins a list, and a date stays text', () => {
  const [list, date] = [load(''), load('')];
  type(list, '1. Book');
  type(date, '15. February');
  expect(list.getHTML()).toContain('<li><p>Book</p></li>');
  expect(date.getHTML()).toBe('<p>15. February</p>');
});

// Three signs make a rule only when they fill the line, so "--- Day 2 ---" stays text while "---"
// alone becomes one. The first case also checks that Enter after a typed point begins the next
// point.
test.each([
  ['Buy:|- 2 eggs|milk', 'Buy:\n\n- 2 eggs\n- milk'],
  ['___ + 3 = 5|--- Day 2 ---|*** Now ***', '___ + 3 = 5\n\n--- Day 2 ---\n\n*** Now ***'],
  ['One|---|Two', 'One\n\n---\n\nTwo'],
  ['> She said 8', '> She said 8'],
])('%j is saved as it was typed', (typed, saved) => {
  const editor = load('');
  typeLines(editor, typed);
  expect(new MarkdownExporter('').export(editor)).toBe(saved);
  // An empty paragraph has no form in Markdown and cannot come back from the saved text, so one is
  // taken out before the two are compared.
  expect(load(saved).getHTML()).toBe(editor.getHTML().replace('<p></p>', ''));
});

test('a product keeps its signs, typed or pasted', () => {
  const product = 'Fees: 240 * 1.5 * 3, 3*4 m and *nothing* else.';
  const [typed, pasted] = [load(''), load('')];
  type(typed, product);
  pasted.view.pasteText(product);
  for (const editor of [typed, pasted]) {
    // The signs of the products are saved without an escape, and those around "nothing" come from
    // a real mark, which the next check looks for.
    expect(new MarkdownExporter('').export(editor)).toBe(product);
    expect(editor.getHTML()).toContain('<em>nothing</em>');
  }
});

test('pasted cells stay below their headings where others are merged, and keep their links', () => {
  const editor = load('');
  editor.view.pasteHTML(
    '<table><tr><td colspan="2">Team</td><td>Room</td></tr><tr><td rowspan="2">Ada</td><td><a href="https://site.example/a">site</a></td><td>1</td></tr><tr><td>mail</td><td>2</td></tr></table>',
  );
  // "Team" covers two columns and "Ada" two rows. The places that they covered become empty cells,
  // which keeps "mail" in the second column and the figures 1 and 2 below "Room".
  expect(new MarkdownExporter('').export(editor)).toBe(
    '| Team |  | Room |\n| --- | --- | --- |\n| Ada | [site](https://site.example/a) | 1 |\n|  | mail | 2 |',
  );
});

test('cells are pasted without the rows and columns that their spreadsheet hides, each below its heading', () => {
  const editor = load('');
  const hidden = 'style="display:none"';
  editor.view.pasteHTML(
    `<table><colgroup><col span=2><col ${hidden}><col></colgroup><tr><td>Team</td><td colspan=2>Item</td><td>Price</td></tr><tr ${hidden}><td rowspan=3>North</td><td>Old lamp</td><td>5</td><td>9</td></tr><tr><td>Chair</td><td>20</td><td>49</td></tr><tr><td>Desk</td><td>70</td><td>150</td></tr><tr><td>South</td><td>Lamp</td><td>8</td><td>19</td></tr></table>`,
  );
  // The third column is hidden, so 20, 70 and 8 are gone, and "Item", which covered the second and
  // third, keeps one place. "North" begins in the hidden row and covers three, so it moves on to
  // "Chair", the first of them that shows.
  expect(new MarkdownExporter('').export(editor)).toBe(
    '| Team | Item | Price |\n| --- | --- | --- |\n| North | Chair | 49 |\n|  | Desk | 150 |\n| South | Lamp | 19 |',
  );
});

test('a cell shows the one line that is saved, in which a number begins no list', () => {
  const editor = load('');
  editor.view.pasteHTML(
    '<table><tr><td><p>Flat</p></td><td>Rooms</td></tr><tr><td></td><td><p><b>3</b></p><ul><li>bath<br>new</li></ul></td></tr></table>',
  );
  // Position 23 is inside the empty cell below "Flat": the row of headings ends at 20, and row,
  // cell and paragraph take one step each.
  editor.commands.setTextSelection(23);
  type(editor, '1. floor, 3*4*5 m ');
  editor.view.pasteText('left\nside');
  // Passes over the two cells of the first row and leaves those of the second.
  const cells = [...editor.view.dom.querySelectorAll('td')].slice(2).map(({ innerHTML }) => innerHTML);
  expect(cells).toEqual(['<p>1. floor, 3*4*5 m left side</p>', '<p><strong>3</strong> bath new</p>']);
  const saved = new MarkdownExporter('').export(editor);
  // Within a line "3*4*5" would be read with an emphasised 4, so both signs are escaped. The line
  // break of the pasted text and the blocks of the other cell have become blanks, since a Markdown
  // cell is one line.
  expect(saved).toContain('| 1. floor, 3\\*4\\*5 m left side | **3** bath new |');
  expect(load(saved).getHTML()).toContain(cells.join('</td><td>'));
});

test('signs and raised figures are pasted as another program showed them', () => {
  const editor = load('');
  const html =
    '<p>*net, 12 €* for 5 m<sup style="vertical-align: baseline;">2</sup>, 10<sup><span>-3</span></sup> and H<sub>2</sub>O</p>';
  const clipboardData = { getData: (type: string) => (type === 'text/html' ? html : '') };
  // A real event on the DOM takes the way through the view's own paste listener, and lets handlers
  // read `clipboardData`, which answers for HTML alone.
  editor.view.dom.dispatchEvent(Object.assign(new Event('paste'), { clipboardData }));
  // The stars came as plain characters in HTML, so they mark nothing. Raised and lowered figures
  // become characters of their own, also where a style sets the raised one back on the line.
  expect(editor.getText()).toBe('*net, 12 €* for 5 m², 10⁻³ and H₂O');
});

test('a clause is pasted from Word without its comments and hidden words, and a mail with what it shows', () => {
  const editor = load('');
  // The style of the hidden note is broken between "mso-hide:" and "all", so the value has to be
  // found across a line end.
  editor.view.pasteHTML(
    `<p class=MsoNormal>At most <a style='mso-comment-reference:LR_1'><b>20 %</b></a><span class=MsoCommentReference><span><![if !supportAnnotations]><a class=msocomanchor href="#_msocom_1">[LR1]</a><![endif]><span style='mso-special-character:comment'>&nbsp;</span></span></span> of the <span style='display:none;mso-hide:
all'>(template: net or gross?) </span><del>net </del>price.</p>
    <div style='mso-element:comment-list'><hr class=msocomoff><div style='mso-element:comment'><div class=msocomtxt>
    <p class=MsoCommentText><a href="#_msoanchor_1" class=msocomoff>[LR1]</a>We would take 10 %.</p></div></div></div>`,
  );
  // The reference, its label, the hidden note and the list of comments are gone, but what stood
  // inside the reference stays with its bold mark. `<del>` counts as struck text, and the blank at
  // the end of "net " lies outside the signs, as `lengthOf` leaves it.
  expect(new MarkdownExporter('').export(editor)).toBe('At most **20 %** of the ~~net~~ price.');
  const mail = load('');
  // Hidden only where Word draws a mail.
  mail.view.pasteHTML('<p><a href="https://a.example" style="display:inline-block;mso-hide:all">Pay</a></p>');
  expect(mail.getText()).toBe('Pay');
});

test('marks and links that are pasted or typed are saved so that they are read again', () => {
  const editor = load('');
  const html =
    '<p><strong>Price:</strong>12 and <em>"Title"</em>s, <strong>a!</strong>😀 <a href="https://a.example/a b">b</a> <a href="http://www.a.example/">www.a.example</a> &lt;me@a.example&gt; <b>a <i>b</i></b><i> c</i></p>';
  editor.view.pasteHTML(html);
  // A closing sign between punctuation and a letter or figure does not close in Markdown, so the
  // colon of "Price:" moves out of the bold, and the quotes out of the italics. An address with a
  // blank needs angle brackets, and the mail address that came as text in brackets is escaped so
  // that it makes no link.
  expect(new MarkdownExporter('').export(editor)).toBe(
    '**Price**:12 and "*Title*"s, **a**!😀 [b](<https://a.example/a b>) www.a.example \\<me\\@a.example> **a _b_** *c*',
  );
});

test('what a clause from Word has struck out stays so to its last sign, also when the mail is opened again', () => {
  const editor = load('');
  editor.view.pasteHTML(
    '<p>at most <del>3%</del><ins>8%</ins>, may<del>, if asked,</del> end<del>.</del><ins>; and</ins> <b><del>(net)</del></b>due</p>',
  );
  // Here the punctuation must stay struck, so the character beside the signs is written as a
  // reference instead: `&#x38;` is 8, `&#x79;` is y and `&#x64;` is d. A reference begins with "&"
  // and ends with ";", which count as punctuation, so the signs beside it open and close as they
  // should.
  const clause = 'at most ~~3%~~&#x38;%, ma&#x79;~~, if asked,~~ en&#x64;~~.~~; and **~~(net)~~**&#x64;ue';
  expect(new MarkdownExporter('').export(editor)).toBe(clause);
  const mail = inMailMarkdown(clause);
  const opened = load(mail);
  expect(opened.getHTML()).toContain(
    'at most <s>3%</s>8%, may<s>, if asked,</s> end<s>.</s>; and <strong><s>(net)</s></strong>due',
  );
  opened.commands.insertContentAt(opened.state.doc.content.size, { type: 'paragraph' });
  type(opened, 'a~~3%~~8%');
  // The exporter knew the clause in the form for mails and still gives it back as it was first
  // written. In the typed line the second pair stands between "%" and 8 and so closes nothing: the
  // signs are plain text and need no escape.
  expect(new MarkdownExporter(mail).export(opened)).toBe(`${clause}\n\na~~3%~~8%`);
});

test('what is typed after a pasted table stands below it, and cells pasted into a table replace only selected ones', () => {
  const editor = load('');
  const cells = '<table><tr><td>Mug</td><td>12</td></tr><tr><td>Pot</td><td>6</td></tr></table>';
  editor.view.pasteHTML(cells);
  type(editor, 'By Friday');
  const text = '| Mug | 12 |\n| --- | --- |\n| Pot | 6 |\n\nBy Friday';
  expect(new MarkdownExporter('').export(editor)).toBe(text);
  const saved = () => new MarkdownExporter('').export(editor);
  function cellWith(words: string): number {
    let at = 0;
    editor.state.doc.descendants((node, position) => {
      // The text of a cell begins two positions after the cell itself, one for the cell and one
      // for its paragraph. If several cells hold the same words, the last one counts.
      if (node.text === words) at = position - 2;
    });
    return at;
  }
  const goTo = (words: string) => editor.commands.setTextSelection(cellWith(words) + 2 + words.length);
  const select = (from: string, to: string) =>
    editor.commands.setCellSelection({ anchorCell: cellWith(from), headCell: cellWith(to) });

  goTo('12');
  editor.view.pasteHTML(cells.replace('12', '15').replace('6', '8'));
  type(editor, ' pcs');
  // With the caret in a cell, the rows go in below its own row and replace nothing. " pcs" lands
  // in the last pasted cell, so the caret must be there. `$&` puts the matched start of the old
  // row back behind the new ones.
  expect(saved()).toBe(text.replace('\n| Pot', '\n| Mug | 15 |\n| Pot | 8 pcs |$&'));
  editor.commands.undo();
  expect(saved()).toBe(text);

  goTo('12');
  editor.view.someProp('handleKeyDown', (take) =>
    take(editor.view, new KeyboardEvent('keydown', { key: 'Enter' })),
  );
  editor.view.pasteHTML(cells);
  // The empty row that Enter made takes the first pasted row; otherwise it would be left over in
  // the result.
  expect(saved()).toBe(text.replace('\n| Pot', '\n| Mug | 12 |\n| Pot | 6 |$&'));
  editor.commands.undo();

  select('Mug', '6');
  editor.view.pasteHTML(cells.replace('12', '15'));
  // As many cells are selected as are pasted, so the table keeps its size and only 12 turns into
  // 15.
  expect(saved()).toBe(text.replace('12', '15'));
  select('Pot', '6');
  editor.view.pasteHTML(cells);
  // Two rows onto one selected row: the first takes its place, and the second gets a new row below
  // it.
  expect(saved()).toBe(text.replace('12', '15').replace('\n| Pot', '\n| Mug | 12 |$&'));
  goTo('15');
  editor.view.pasteHTML('<table><tr><td>0</td></tr></table>');
  // A single cell is no table here: its 0 joins the words at the caret, and 15 becomes 150.
  expect(saved()).toContain('| Mug | 150 |');
});

test('cells take the place of words that are selected from above a table into it', () => {
  const editor = load('Prices\n\n| Mug | 12 |\n| --- | --- |\n| Pot | 6 |\n\nEnd');
  // From the start of "Prices" to a place between "Mu" and "g", as the first heading begins at 12.
  // The next check makes sure that the end lies in that cell.
  editor.commands.setTextSelection({ from: 1, to: 14 });
  expect(editor.state.selection.$head.parent.textContent).toBe('Mug');
  editor.view.pasteHTML('<table><tr><td>Can</td><td>9</td></tr><tr><td>Jar</td><td>4</td></tr></table>');
  // The second line is the row of dashes. What is left of the old table between the new one and
  // its last row is left open.
  expect(new MarkdownExporter('').export(editor)).toMatch(
    /^\| Can \| 9 \|\n.*\n\| Jar \| 4 \|\n\n[\s\S]*\n\| Pot \| 6 \|\n\nEnd$/,
  );
});

test('rows that are pasted into a table as text become rows of it, and other text with a tab stays in one', () => {
  const editor = load('| Name | Address |\n| --- | --- |\n| Ada | Rue 1 |\n\nEnd');
  const saved = () => new MarkdownExporter('').export(editor);
  // Position 26 is inside "Ada", whose text begins at 25, so the rows are expected below that one.
  editor.commands.setTextSelection(26);
  // Copied as spreadsheets do it: a field in quotes may hold a line end and doubled quotes, so
  // `"Kade 2\n9000 ""Gent"""` is one cell. `"Wim" B.` goes on after its second quote and keeps
  // both. The empty line makes no row.
  editor.view.pasteText('Ann\t"Kade 2\n9000 ""Gent"""\r\n"Wim" B.\t\r\n\r\nBo\tPlein 3\r\n');
  type(editor, 'b');
  const rows =
    '| Name | Address |\n| --- | --- |\n| Ada | Rue 1 |\n| Ann | Kade 2 9000 "Gent" |\n| "Wim" B. |  |\n';
  expect(saved()).toBe(`${rows}| Bo | Plein 3b |\n\nEnd`);
  editor.view.pasteText('\n');
  // One line has a tab and the other has none, so these are no rows, and all of it goes into the
  // cell at the caret. Line ends become blanks there, and the tab stays.
  editor.view.pasteText('Gent\nTel.\t09');
  expect(saved()).toContain('| Bo | Plein 3b Gent Tel.\t09 |');
});

test('the columns of a table keep their alignment, and a pasted one stands as its heading does', () => {
  const editor = load('|Item|Due|\n|---|--:|\n|Paper|88.20|\n\nEnd');
  const saved = () => new MarkdownExporter('').export(editor);
  const sides = () =>
    [...editor.view.dom.querySelectorAll('tr')].map((row) =>
      [...row.cells].map(({ style }) => style.textAlign).join(),
    );
  editor.commands.setTextSelection(25);
  editor.view.someProp('handleKeyDown', (take) =>
    take(editor.view, new KeyboardEvent('keydown', { key: 'Enter' })),
  );
  type(editor, 'Ink');
  // Each string is one row: nothing set for the first column, then right for the second. The row
  // that Enter added has it too, though nobody set it there.
  expect(sides()).toEqual([',right', ',right', ',right']);

  // The cells at 2 and 28 are "Item" and "88.20", so the first two rows are selected and the one
  // with "Ink" is not.
  editor.commands.setCellSelection({ anchorCell: 2, headCell: 28 });
  const cells =
    '<table><tr><td>What<td align=center>Sum</tr><tr><td align=right>4711<td align=right>12,304.00</tr></table>';
  editor.view.pasteHTML(cells);
  // The pasted cells bring alignments of their own, but they go into columns that have one
  // already, and the columns win.
  expect(saved()).toBe('| What | Sum |\n| --- | --: |\n| 4711 | 12,304.00 |\n| Ink |  |\n\nEnd');

  editor.commands.setTextSelection(editor.state.doc.content.size);
  editor.view.pasteHTML(cells);
  expect(saved()).toContain('| What | Sum |\n| --- | :-: |\n| 4711 | 12,304.00 |');
  expect(sides().slice(3)).toEqual([',center', ',center']);
});

test('a figure that is copied from a table or a spreadsheet goes into the sentence where it is pasted', () => {
  const editor = load('Mugs cost € now.\n\n| Mug | 12 |\n| --- | --- |\n| Pot | 6 |\n\nBye');
  let at = 0;
  editor.state.doc.descendants((node, position) => {
    if (node.text === '12') at = position;
  });
  editor.commands.setTextSelection({ from: at, to: at + 2 });
  const { dom } = editor.view.serializeForClipboard(editor.state.selection.content());
  // Position 12 is just behind the euro sign. What was copied is one cell with its table around
  // it, and the sentence must take its words alone.
  editor.commands.setTextSelection(12);
  editor.view.pasteHTML(dom.innerHTML);
  // As a spreadsheet program copies one.
  editor.view.pasteHTML('<table><tr><td>.50</td></tr></table>');
  // The second figure follows the first without a blank, so the caret stood right behind the 12
  // after the first paste.
  expect(editor.state.doc.firstChild?.textContent).toBe('Mugs cost €12.50 now.');
});

test('a text that ends with a table has a line below it, which is no change', async () => {
  const text = '| Mug | 12 |\n| --- | --- |\n| Pot | 6 |';
  const editor = load(text);
  const update = vi.fn();
  editor.on('update', update);
  // Tiptap announces `create` only after the constructor has returned, so the test has to wait
  // until the line below the table can be there.
  await new Promise((resolve) => editor.on('create', resolve));
  expect(new MarkdownExporter(text).export(editor)).toBe(text);
  expect(update).not.toHaveBeenCalled();
  editor.commands.setTextSelection(editor.state.doc.content.size);
  type(editor, 'Thanks');
  expect(new MarkdownExporter(text).export(editor)).toBe(`${text}\n\nThanks`);
});

test('Enter adds a row to a table, and in an empty last one leaves it', () => {
  const table = '| DE | AR |\n| --- | --- |';
  const editor = load(`${table}\n\nEnd`);
  const saved = () => new MarkdownExporter('').export(editor);
  const press = (key: string) =>
    editor.view.someProp('handleKeyDown', (take) => take(editor.view, new KeyboardEvent('keydown', { key })));
  editor.commands.setTextSelection(5);
  // The caret is inside the first heading. Enter adds a row below and goes to its first cell, and
  // Tab leads on to the second.
  press('Enter');
  type(editor, 'Miete');
  press('Tab');
  type(editor, 'إيجار');
  press('Enter');
  expect(saved()).toBe(`${table}\n| Miete | إيجار |\n|  |  |\n\nEnd`);
  // As it stays selected after its words are deleted.
  editor.commands.setTextSelection({
    from: editor.state.selection.from,
    to: editor.state.selection.from + 4,
  });
  // The selection runs over the ends of the first cell to the start of the second one, in a row
  // without words. Backspace takes that row away and leaves the caret behind the last word above,
  // where the "!" lands.
  press('Backspace');
  type(editor, '!');
  press('Enter');
  // The Enter before has added an empty row. This one finds it empty and last, removes it and goes
  // below the table, where "Terms" becomes a paragraph.
  press('Enter');
  type(editor, 'Terms');
  expect(saved()).toBe(`${table}\n| Miete | إيجار! |\n\nTerms\n\nEnd`);
});

test('Tab adds a row to a table, which is saved while it holds words, and keeps their history', () => {
  const text = '|Name|Phone|\n|:--|--:|\n|Preuß|030|\n\nEnd';
  const editor = load(text);
  const onUpdate = vi.fn();
  editor.on('update', onUpdate);
  const exporter = new MarkdownExporter(text);
  function press(key: string, shiftKey = false) {
    const event = new KeyboardEvent('keydown', { key, shiftKey });
    const isTaken = editor.view.someProp('handleKeyDown', (take) => take(editor.view, event));
    editor.view.dom.dispatchEvent(new KeyboardEvent('keyup', { key }));
    return isTaken;
  }

  editor.commands.setTextSelection(5);
  // From "Name" three presses reach "Phone", "Preuß" and 030. The fourth adds a row and the fifth
  // goes to its second cell, which makes three rows with the headings.
  for (let tabs = 0; tabs < 5; tabs++) expect(press('Tab')).toBe(true);
  expect(editor.view.dom.querySelectorAll('tr')).toHaveLength(3);
  // The user goes on to what follows the text.
  expect(press('Tab')).toBeFalsy();
  expect(onUpdate).not.toHaveBeenCalled();
  // The row without words is neither an update nor part of the saved text, so going through a
  // table with Tab does not change a document.
  expect(exporter.export(editor)).toBe(text);

  type(editor, '040');
  const row = '| Preuß | 030 |\n|  | 040 |\n\nEnd';
  expect(exporter.export(editor)).toContain(row);
  const { from } = editor.state.selection;
  // `closeHistory` makes the deletion a step of its own. Otherwise it could join the typing before
  // it, and one undo would take back both.
  editor.view.dispatch(closeHistory(editor.state.tr.delete(from - 3, from)));
  for (let tabs = 0; tabs < 2; tabs++) press('Tab', true);
  // The row has lost its words and the caret has gone back out of it, so the text is again the one
  // that was read, with its own spelling of the table.
  expect(exporter.export(editor)).toBe(text);
  editor.commands.undo();
  expect(exporter.export(editor)).toContain(row);
});

test('an edit keeps the line ends, and a code block whose fence is indented', () => {
  const editor = load('Old\r\n\r\n  ```js\r\n  a\r\n  b\r\n  ```');
  editor.view.dispatch(editor.state.tr.insertText('Not so ', 1));
  // The editor holds no "\r", as `readParts` replaces them. They come from the text that the
  // exporter was made with, and so does the line end after the last block. The fence loses its
  // indent, and so do the lines of code.
  expect(new MarkdownExporter('Old\r\n').export(editor)).toBe('Not so Old\r\n\r\n```js\r\na\r\nb\r\n```\r\n');
});

test('words behind a fence are no classes, which could hide the code', () => {
  expect(load('```ts hidden\ncode\n```').getHTML()).toContain('data-language="ts hidden"><code>code</code>');
});

test.each([
  '- a\n  1. b\n\n     **c** d',
  '- a\n  - [ ] b\n\n    **c** d',
  '1. ![a](a.png)\n   ```\n   b\n   ```\n   **c** d',
  '![a](a.png)\n\n**c** d',
])('reads the marks below the first line in %j, and takes a new line there', (markdown) => {
  const editor = load(markdown);
  expect(editor.getHTML()).toContain('<strong>c</strong> d');
  editor.chain().focus('end').splitBlock().insertContent('e').run();
  // The new line must follow the last words of the document, so the split happened behind them and
  // not at the first line of the item.
  expect(editor.getText()).toMatch(/c d\s+e$/);
});

test('a table shows all cells of a row that has more than the headings', () => {
  const editor = load('|a|b|\n|---|---|\n|1|2|3|\n|4|');
  expect(new MarkdownExporter('').export(editor)).toBe(
    '| a | b |  |\n| --- | --- | --- |\n| 1 | 2 | 3 |\n| 4 |  |  |',
  );
});

test('addresses link without what surrounds them, and lead where they say, also when they are corrected', () => {
  const editor = load(
    'Ask <ruth@a.example>, [**ruth@a.example**](mailto:ruth@a.example) or [her](mailto:ruth@a.example)',
  );
  const readLinks = () =>
    [...editor.view.dom.querySelectorAll('a')].map(({ text, href }) => `${text} > ${href}`);
  // "Ask " puts the first address at 5. With "ada" for "ruth" it is one character shorter, so the
  // second one begins at 20, and both loops replace four letters.
  for (const position of [5, 20])
    editor.view.dispatch(editor.state.tr.insertText('ada', position, position + 4));
  editor.view.dispatch(editor.state.tr.insertText('(https://a.example/x_(y)) or www.b.example, ', 1));
  // The bracket that belongs to the address stays in it, and the one around it does not. Where the
  // words are the address, the target follows the correction; "her" has other words and keeps its
  // own.
  expect(readLinks()).toEqual([
    'https://a.example/x_(y) > https://a.example/x_(y)',
    'www.b.example > http://www.b.example/',
    'ada@a.example > mailto:ada@a.example',
    'ada@a.example > mailto:ada@a.example',
    'her > mailto:ruth@a.example',
  ]);
  expect(new MarkdownExporter('').export(editor)).toBe(
    '(https://a.example/x_(y)) or www.b.example, Ask ada@a.example, **ada@a.example** or [her](mailto:ruth@a.example)',
  );
});

test('a click in a link puts the caret there, and opens it only with the key for that', () => {
  const openUrl = vi.fn(async () => {});
  installBridge({ openUrl });
  const editor = load('See https://a.example/x or [here](https://a.example/y), not [prices](prices.md)');
  for (const ctrlKey of [false, true])
    for (const link of editor.view.dom.querySelectorAll('a'))
      expect(link.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, ctrlKey }))).toBe(
        false,
      );
  // The clicks without the key have opened nothing, and the relative "prices.md" is missing with
  // the key as well.
  expect(openUrl.mock.calls).toEqual([['https://a.example/x'], ['https://a.example/y']]);
});

test('a document of many blocks does not keep the window busy', { timeout: 10_000 }, () => {
  load('a\n\n'.repeat(5000));
});

const LISTS =
  '5. Keys\n6. **Meter** card\n7. Plan\n   - of the [hall](https://a.example)\n\n- [x] Walls\n- [ ] Cellar ~~*or* attic~~\n\n| Cost | Share |\n| --- | --- |\n| Heating | 1,516 € |';

/**
 * Selects from the start of the text node `first` to the end of the text node `last`. Both must be
 * the whole text of a node: "Meter" is one because it is bold and " card" is not. It then takes
 * both forms from the call that the view makes for a real copy.
 */
function copyFrom(editor: Editor, first: string, last = first) {
  const places = new Map<string, number>();
  editor.state.doc.descendants((node, position) => void places.set(node.text ?? '', position));
  const [from = 0, to = 0] = [first, last].map((text) => places.get(text));
  editor.commands.setTextSelection({ from, to: to + last.length });
  const { dom, text } = editor.view.serializeForClipboard(editor.state.selection.content());
  return { html: dom.innerHTML, text };
}

test('lists, boxes and tables are copied as they read, for programs with and without formatting', () => {
  const editor = load(LISTS);
  const { html, text } = copyFrom(editor, 'Meter', '1,516 €');
  // The list is cut at its second point and still begins with 6, as `withOwnNumbers` has set its
  // start. The point below "Plan" is indented by the three characters of "7. ", cells are parted
  // by a tab, and the address follows the words of its link.
  expect(text).toBe(
    '6. Meter card\n7. Plan\n   - of the hall (https://a.example)\n\n☑ Walls\n☐ Cellar ~~or attic~~\n\nCost\tShare\nHeating\t1,516 €',
  );
  expect(html).toMatch(/<ol[^>]* start="6".*<li[^>]*><p>☑ Walls<\/p><\/li><li[^>]*><p>☐ Cellar/);
  expect(html).toMatch(/<td[^>]* sdnum="1033;0;@"[^>]*><p>Heating<.*<td(?![^>]* sdnum)[^>]*><p>1,516/s);
  const line = copyFrom(editor, 'Plan');
  // All of the first paragraph of the point is selected, so its number goes along. "Meter" alone,
  // further down, is a part of its line and goes without one.
  expect(line.text).toBe('7. Plan');
  expect(line.html).toMatch(/<p[^>]*><span[^>]*>7\. <\/span>Plan</);
  expect(copyFrom(editor, 'Meter').text).toBe('Meter');
  const list = load('1. Ink\n2. ');
  list.commands.focus('end');
  list.view.pasteHTML(line.html);
  // The copied number is left out when the line goes into another list: the point is counted
  // there, and "7. " does not become part of its words.
  expect(new MarkdownExporter('').export(list)).toBe('1. Ink\n2. Plan');
  const mail = load('');
  mail.view.pasteHTML(html);
  // Copied from the second point, the HTML gives back the same Markdown from there on. The box
  // signs that were added for other programs have become tasks again and are not left in the
  // words.
  expect(new MarkdownExporter('').export(mail)).toBe(LISTS.slice(LISTS.indexOf('6.')));
});

test.each([
  // From a web page, an answer, a word processor and a text of boxes that are not all at the start of an item.
  [
    '<ul><li><input type="checkbox" checked> <b>a</b><ul><li>b</li></ul></li><li><p><input type=checkbox>c</p></li></ul>',
    '- [x] **a**\n  - b\n- [ ] c',
  ],
  ['<ul><li>☑ a</li><li> ☐ c</li></ul>', '- [x] a\n- [ ] c'],
  ['<ul><li role="checkbox" aria-checked="true"><p>a</p></li></ul>', '- [x] a'],
  ['<ul><li>☑ a</li><li>c</li></ul><ol><li><input type="checkbox"> d</li></ol>', '- ☑ a\n- c\n\n1. ☐ d'],
])('the boxes in %s are pasted', (html, markdown) => {
  const editor = load('');
  editor.view.pasteHTML(html);
  // Boxes become tasks where all points of a bulleted list have one, in whichever form they came.
  // In the last case one point has none and the other list is numbered, so the box stays in the
  // words as a sign.
  expect(new MarkdownExporter('').export(editor)).toBe(markdown);
});
