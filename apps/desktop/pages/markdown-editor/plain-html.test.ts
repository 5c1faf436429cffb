/*
 * Pastes HTML as other programs copy it and compares the Markdown that comes out. The paste helper
 * goes the whole way, from a new editor through its paste plugins to the export. In the expected
 * texts, two spaces and a line break part lines of one paragraph, and an empty line parts
 * paragraphs.
 */
import { Editor } from '@tiptap/core';
import { expect, onTestFinished, test } from 'vitest';
import { createEditorExtensions } from './editor-extensions';
import { MarkdownExporter } from './markdown-exporter';

/**
 * Each call has its own editor, so no paste lands in the text of an earlier one. pasteHTML is
 * synchronous, so the document can be exported right after it.
 */
function paste(html: string): string {
  const editor = new Editor({ extensions: createEditorExtensions('') });
  onTestFinished(() => editor.destroy());
  editor.view.pasteHTML(html);
  return new MarkdownExporter('').export(editor);
}

/**
 * Stands inside the mso-list:Ignore span, between the mark and the words. None of its spaces may
 * reach the result, which is "- raincoat" without a gap.
 */
const PADDING = `<span style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;
</span>`;

/** As Word writes it. */
const item = (level: number, mark: string, text: string, font = 'Calibri', tag = 'p') =>
  `<${tag} class=MsoListParagraphCxSpMiddle style='margin-left:72.0pt;mso-add-space:
auto;text-indent:-18.0pt;mso-list:l0 level${level} lfo1'><![if !supportLists]><span
style='font-family:"${font}";mso-fareast-font-family:"${font}"'><span
style='mso-list:Ignore'>${mark}${PADDING}</span></span><![endif]>${text}<o:p></o:p></${tag}>

`;

// The level gives the depth, and the mark the kind: "·", "o", "§" and "Ÿ" in their fonts are plain
// bullets, while "ü" in Wingdings is a bullet whose words begin with ✓. Numbers form a list only
// while they count on: 4 follows 3, but 7 after 4 becomes a paragraph with an escaped dot, or
// Markdown would read it as an item. Markdown has no lettered items, so "a)" stays as text, and
// start=2 with type=a gives "b." and then "c."
test.each([
  [
    'bullets of two levels, and ticks',
    '<style>p.MsoListParagraphCxSpMiddle {margin-bottom:0cm}</style>' +
      item(1, '·', 'raincoat', 'Symbol') +
      item(2, 'o', 'with a <b>hood</b>', 'Courier New') +
      item(3, '§', 'blue', 'Wingdings') +
      item(1, 'ü', 'paid', 'Wingdings') +
      '<p class=MsoNormal>Bye</p>' +
      item(1, 'Ÿ', 'lunch', 'Wingdings'),
    '- raincoat\n  - with a **hood**\n    - blue\n- ✓ paid\n\nBye\n\n- lunch',
  ],
  ['a gap to fill in', '<p>Die Katze <u>&nbsp;&nbsp; </u> auf</p>', 'Die Katze ____ auf'],
  [
    'a linked picture, which is no gap',
    `<p><a href="https://a.example" style="text-decoration: underline">
 <img alt="⚓"> </a>Ahoy<span style='text-decoration:none;text-underline:none'>&nbsp; </span>Ada</p>`,
    '[⚓](https://a.example) Ahoy\u00a0 Ada',
  ],
  ['a footnote', '<p>Carrier<a href="#_ftn1" name="_ftnref1">[1]</a></p>', 'Carrier[1]'],
  [
    'numbers, and letters as words',
    item(1, '3.', 'Coach') +
      item(2, 'a)', 'at 8') +
      item(2, 'b)', 'or 9') +
      item(3, '·', 'door', 'Symbol') +
      item(1, '4.', 'Bus') +
      item(1, '7.', 'Walk') +
      item(1, '1.2', 'Rent') +
      item(1, '2', 'Terms', 'Calibri', 'h1'),
    '3. Coach\n\n   a) at 8\n\n   b) or 9\n   - door\n4. Bus\n\n7\\. Walk\n\n1.2 Rent\n\n# 2 Terms',
  ],
  [
    'the marks in a cell, and letters where it writes tags',
    `<table><tr><td>Bring</td><td>${item(1, '·', 'cap', 'Symbol')}${item(1, '·', 'hat', 'Symbol')}</td></tr></table><ol style='margin-top:0cm' start=1 type=1>
 <li class=MsoNormal style='mso-list:l0 level1 lfo1'>Coach</li>
 <ol style='margin-top:0cm' start=2 type=a>
  <li class=MsoNormal style='mso-list:l0 level2 lfo1'>at 8<o:p></o:p></li><li>at 9</li><ul><li>sharp</li></ul></ol><li>Bus</li></ol><ol><li style="list-style-type:upper-roman"><p>Ada</p><ul><li>x</li></ul></li></ol>`,
    '| Bring | • cap • hat |\n| --- | --- |\n\n1. Coach  \n   b. at 8  \n   c. at 9\n   - sharp\n2. Bus\n\nI. Ada\n\n- x',
  ],
])('a list from Word has %s', (_, html, markdown) => {
  expect(paste(html)).toBe(markdown);
});

/** An equation as Word copies it, with the looks of each part, and the picture that others show. */
const equation = (markup: string) =>
  `<!--[if gte msEquation 12]><m:oMath>${markup.replace(
    /\{(.*?)\}/g,
    `<i style='mso-bidi-font-style:normal'><span lang=EN-GB style='font-family:"Cambria Math",serif'><m:r>$1</m:r></span></i>`,
  )}</m:oMath><![endif]--><![if !msEquation]><span style='position:relative;top:6.0pt;mso-text-raise:-6.0pt'><!--[if gte vml 1]><v:shape id="_x0000_i1025"><v:imagedata src="file:///C:/clip_image001.png"/></v:shape><![endif]--><![if !vml]><img width=30 src="file:///C:/clip_image002.png" v:shapes="_x0000_i1025"><![endif]></span><![endif]>`;
const looks = `<span style='font-family:"Cambria Math",serif'><m:ctrlPr></m:ctrlPr></span>`;
/**
 * The braces mark runs for equation(), which turns "{3}" into an m:r inside styled tags. Its
 * pattern ends at the first closing brace, so pairs cannot be nested.
 */
const fraction = (over: string, under: string) =>
  `<m:f><m:fPr>${looks}</m:fPr><m:num>{${over}}</m:num><m:den>{${under}}</m:den></m:f>`;

// On one line, an equation must keep its value. The 2 before 3/4 gets a space, or it would read as
// 23/4, and a numerator of several terms gets brackets, as a+b/10 would divide b alone. A root
// whose degree is hidden shows none.
test.each([
  [`{x=}${fraction('3', '4')}`, 'x=3/4'],
  [`{2}${fraction('3', '4')}{x}`, '2 3/4 x'],
  [
    `<m:sSup><m:sSupPr>${looks}</m:sSupPr><m:e>{x}</m:e><m:sup>{2}</m:sup></m:sSup>{+}${fraction('a+b', '10')}`,
    'x²+(a+b)/10',
  ],
  [
    `<m:d><m:dPr><m:begChr m:val="["/><m:endChr m:val="]"/>${looks}</m:dPr><m:e><m:rad><m:radPr><m:degHide m:val="on"/>${looks}</m:radPr><m:deg/><m:e>{16}</m:e></m:rad></m:e></m:d>`,
    '[√16]',
  ],
])('an equation stays in its sentence: %s', (markup, text) => {
  // The markup also holds a picture for programs that show no equations. It must add neither words
  // nor spaces to the sentence.
  expect(paste(`<p class=MsoNormal>Solve ${equation(markup)} and go on.<o:p></o:p></p>`)).toBe(
    `Solve ${text} and go on.`,
  );
});

test('letters of fonts that show signs are pasted as these signs', () => {
  const sign = (letter: string, font = 'Wingdings') =>
    `<span style='font-family:${font};mso-ascii-font-family:Calibri;mso-char-type:symbol;mso-symbol-font-family:${font}'><span style='mso-char-type:symbol;mso-symbol-font-family:${font}'>${letter}</span></span>`;
  // The same letters stand inside and outside a sign font: "à" in Wingdings is an arrow but stays
  // a letter in "voilà", and "m" in Symbol is μ while the one after it remains the unit.
  const html = `<p>7B ${sign('à')} hall ${sign('J')}, 5 ${sign('m', 'Symbol')}m, <font face="Wingdings">ü&nbsp;</font>voilà</p>`;
  expect(paste(html)).toBe('7B → hall ☺, 5 μm, ✓\u00a0voilà');
});

test('a picture is pasted only if it is a sign', () => {
  // The alt text decides: an emoji is kept as text, while "Photo" and the long description go with
  // their pictures. The line break after the first picture goes too, so that "Hi," opens the text.
  const html = `<p><img alt="Photo"><br>Hi,</p><p>Isla is better <span><img alt="👍"></span> but <img alt="🤒"> has it.</p>
    <p class=MsoNormal><img alt="A harbour&#10;&#10;Description automatically generated" v:shapes="Picture_x0020_1">The boats leave.</p>`;
  expect(paste(html)).toBe('Hi,\n\nIsla is better 👍 but 🤒 has it.\n\nThe boats leave.');
});

// A Markdown link cannot span blocks, so the one around the heading and the price is written once
// for each. The words clipped to 1px are not seen on the page and are left out. Children of a flex
// box get a line each, in a row as in a column, but an inline-flex box stays in its sentence. The
// table has 2 rows and 2 cells, thus one column, and its cells become paragraphs.
test.each([
  [
    'an offer of a shop, without the words for screen readers',
    `<ul style="display: grid;"><li><a href="https://a.example"><img alt="Towel"><h2>Towel</h2><span style="display: block;"><del>£12</del> <span style="clip: rect(1px, 1px, 1px, 1px); height: 1px; width: 1px; overflow: hidden; position: absolute;">Original price was: £12.</span><ins>£9</ins></span></a><a href="https://a.example/add">Add</a></li></ul>`,
    '- [**Towel**](https://a.example)\n\n  [~~£12~~ £9](https://a.example)  \n  [Add](https://a.example/add)',
  ],
  [
    'an address',
    '<span style="display: block;">Maisie Holt</span><span style="display: block;">4 Green Street</span>',
    'Maisie Holt  \n4 Green Street',
  ],
  [
    'boxes side by side and below each other',
    '<div style="display: flex;"><span>Mug</span><span>£11.50</span></div><div style="display: flex;"><div style="display: flex;"><div>Pot</div><div>red</div></div><div style="font-weight: 700;">£3</div></div><div style="display: flex; flex-direction: column;"><b>Sam</b><b>Bath</b></div><center>Bye</center><p><b style="display: inline-flex;"><span>Go</span><svg></svg></b>.</p>',
    'Mug  \n£11.50  \nPot  \nred  \n**£3**  \n**Sam**  \n**Bath**  \nBye\n\n**Go**.',
  ],
  [
    'a column',
    '<p>To:</p><table><tr><td>Nora</td></tr><tr><td>Bath</td></tr></table>',
    'To:\n\nNora\n\nBath',
  ],
])('what is copied from a page is pasted as the page showed it: %s', (_, html, markdown) => {
  expect(paste(html)).toBe(markdown);
});

/** As a Mac hands over what was copied from Notes, TextEdit or Pages. */
const NOTE = `<title></title><style type="text/css">
p.p1 {margin: 0.0px 0.0px 0.0px 0.0px; font: 12.0px Helvetica}
p.p2 {margin: 0.0px 0.0px 0.0px 0.0px; font: 12.0px Helvetica; min-height: 14.0px}
</style><p class="p1">Ada</p>
<p class="p1">Lane 3</p>
<p class="p2"><br></p>
<p class="p1">Dear Ada,</p>`;
const DOCS_LINE = 'dir="ltr" style="line-height:1.38;margin-top:0pt;margin-bottom:0pt;"';

// What parts the two paragraphs differs: an empty line made of a div or p with a br, a paragraph
// with only a hard space, or a bare br between paragraphs. In the Word sample it is a margin
// alone: "Ada" sets its own to 0, while "Lane 3" keeps the 8pt of its class, so only "Dear Ada,"
// stands apart.
test.each([
  ['Gmail', '<div>Ada<div>Lane 3</div><div><br></div><div><div>Dear Ada,</div></div></div>'],
  ['the notes of a Mac', NOTE],
  [
    'Word, whose last line has room below it',
    `<style><!-- /* Styles */
p.MsoNormal {mso-style-parent:""; margin-top:0cm; margin-bottom:8.0pt;} --></style>
<p class=MsoNormal style='margin-bottom:0cm'>Ada<o:p></o:p></p>

<p class=MsoNormal>Lane 3</p><p class=MsoNormal>Dear Ada,</p>`,
  ],
  [
    'Outlook',
    `<style>p.MsoNormal {margin:0cm}</style><p class=MsoNormal>Ada</p><p class=MsoNormal>Lane 3</p>
<p class=MsoNormal><o:p>&nbsp;</o:p></p><p class=MsoNormal>Dear Ada,</p>`,
  ],
  [
    'Google Docs',
    `<b style="font-weight:normal;"><p ${DOCS_LINE}>Ada</p><p ${DOCS_LINE}>Lane 3</p><br /><p ${DOCS_LINE}>Dear Ada,</p></b>`,
  ],
  [
    'LibreOffice',
    `<style>p { margin-bottom: 0.25cm }</style><p style="margin-bottom: 0cm">Ada</p><p style="margin-bottom: 0cm">Lane 3</p>
<p style="margin-bottom: 0cm"><br/></p><p>Dear Ada,</p>`,
  ],
])('the lines of an address stay together, and apart from the next paragraph: %s', (_, html) => {
  expect(paste(html)).toBe('Ada  \nLane 3\n\nDear Ada,');
});

test('a note keeps what it strikes out and the tabs between its words', () => {
  // The strike-through comes only from a class in the style sheet and would be lost if that were
  // not read. A tab between words is kept, while one that begins a line is dropped.
  const html = `<style>p {margin: 0} span.s1 {text-decoration: line-through} span.Apple-tab-span {white-space: pre}</style>
<p class="p1">Rent: <span class="s1">812 €</span> 826 €<span class="Apple-tab-span">\t</span>paid</p>
<p class="p1"><span class="Apple-tab-span">\t</span>Water</p>`;
  expect(paste(html)).toBe('Rent: ~~812 €~~ 826 €\tpaid  \nWater');
});

test('hidden words begin no line', () => {
  // The hidden block must leave no empty line above "Ada". "Bath" has no element of its own, yet
  // starts a new line after the inner div.
  expect(paste('<div style="display: none;">Preview</div><div><div>Ada</div>Bath</div>')).toBe('Ada  \nBath');
});
