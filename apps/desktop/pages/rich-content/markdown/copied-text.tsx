import { nameBlockFiles } from '@ostral/core/blocks/block-files';
import { type BlockTable, readBlockTable } from '@ostral/core/blocks/block-table';
import { readDiffBlock } from '@ostral/core/blocks/unified-diff';
import { parseDataTableSpec } from '@ostral/core/tables/data-table-spec';
import { drawFigures, withDrawnFigures } from '@ostral/core/text/raised-figures';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { PlatformActions } from '../../platform/platform-actions';
import { drawWhileCopied } from '../draw-while-copied';
import { createTextOnly, keepSelectedTexts, keepTexts, swapElements } from '../table/copied-cells';
import { cellsToMarkdown } from '../table/table-text';
import { boxSign, findWords } from './box-signs';
import { MarkdownRenderer } from './markdown-renderer';
import './copied-text.css';

const TEXTS = '[dir="auto"]:not(input, textarea)';
const MAY_HOLD_PATH = 'a[href], [title]';
/** Drawn only near the view, which the page where it is pasted takes for nowhere. */
const SKIPPABLE = '[class*="content-visibility"]';
/** The window's own, to its footnotes and back. */
const WAY_TO_FOOTNOTES = /^(?:Footnotes|↩\d*)$/;
const CELL_BUTTONS = ':is(th, td[colspan]) > button';

/** Not into the window, its files and its footnotes. */
const leadsOut = ({ href }: HTMLAnchorElement) =>
  /^(?:https?|mailto):/i.test(href) && !href.startsWith(location.origin);

type Undo = () => void;

function changeAttribute(element: Element, name: string, value?: string): Undo {
  const before = element.getAttribute(name);
  if (value === undefined) element.removeAttribute(name);
  else element.setAttribute(name, value);
  return () => (before === null ? element.removeAttribute(name) : element.setAttribute(name, before));
}

/** The sign becomes part of the words, with which a selection often begins. */
function drawBox(item: HTMLElement): Undo {
  const box = item.querySelector('input');
  const words = findWords(item);
  if (!box || !words) return () => undefined;
  const { parentNode, nextSibling } = box;
  const sign = boxSign(box.checked);
  words.insertData(0, sign);
  box.remove();
  return () => {
    words.deleteData(0, sign.length);
    parentNode?.insertBefore(box, nextSibling);
  };
}

function drawAsText(element: HTMLElement, words: string): Undo {
  const text = document.createTextNode(words);
  element.replaceWith(text);
  return () => text.replaceWith(element);
}

function drawButton(button: HTMLElement): Undo {
  const words = [...button.childNodes].filter(({ nodeName }) => nodeName !== 'svg');
  return drawAsText(button, words.map(({ textContent }) => textContent).join(''));
}

/** Plain text has nothing raised: "$900" with its first footnote would be $9001, in a workbook as well. */
function drawRaised(raised: HTMLElement): Undo {
  const drawn = drawFigures(raised.textContent, 'sup');
  return drawn ? drawAsText(raised, drawn) : () => undefined;
}

/** Plain text has nothing struck out either: "3%" would hold as well as the "8%" behind it. */
function markStruck(struck: HTMLElement): Undo {
  const [before, after] = [createTextOnly('~~'), createTextOnly('~~')];
  struck.before(before);
  struck.after(after);
  return () => {
    before.remove();
    after.remove();
  };
}

/** A code's lines are known everywhere, and one in a cell would become a row of its own. */
const KEEPS_LINES = 'pre, td, th';

/** Word knows no line breaks but a page's own, where a mail may stand as it was written. */
function drawLineBreaks(selected: Range): Undo[] {
  const { commonAncestorContainer: place } = selected;
  const texts = document.createTreeWalker(place, NodeFilter.SHOW_TEXT);
  const broken: Text[] = [];
  for (let text: Node | null = place; text; text = texts.nextNode()) {
    const parent = text.parentElement;
    if (
      text instanceof Text &&
      parent &&
      /\S.*\n|\n.*\S/.test(text.data) &&
      selected.intersectsNode(text) &&
      getComputedStyle(parent).whiteSpace.startsWith('pre') &&
      !parent.isContentEditable &&
      !parent.closest(KEEPS_LINES)
    )
      broken.push(text);
  }
  return broken.map((text) => {
    const { data } = text;
    const added: ChildNode[] = [];
    // What is selected stays so where a text is divided.
    for (const { index } of [...data.matchAll(/\n/g)].reverse()) {
      const line = text.splitText(index);
      line.deleteData(0, 1);
      const lineBreak = document.createElement('br');
      line.before(lineBreak);
      added.push(lineBreak, line);
    }
    return () => {
      for (const node of added) node.remove();
      text.data = data;
    };
  });
}

/** The lines that a comparison removes are bare where nothing is copied that took their place, as to have them back. */
function isMarkedAsStruck(struck: Element, added: Element[]): boolean {
  const comparison = struck.closest('[data-block]');
  return !comparison || added.some((line) => comparison.contains(line));
}

const itemOf = (node?: Node) => (node instanceof Element ? node : node?.parentElement)?.closest('li');

/** What is selected there is only words of it. */
function isWithinItem(selected?: Range): boolean {
  const item = itemOf(selected?.startContainer);
  return !!item && item === itemOf(selected?.endContainer);
}

/** The browser numbers the first line that is copied like the first of its list. */
function keepNumber(list: HTMLOListElement, { startContainer, startOffset }: Range): Undo {
  const index = [...list.children].findIndex((item) => item.contains(startContainer));
  const item = list.children[index];
  if (!item) return () => undefined;
  const selected = document.createRange();
  selected.setStart(startContainer, startOffset);
  selected.setEndAfter(item);
  const skipped = selected.toString().trim() ? index : index + 1;
  return changeAttribute(list, 'start', `${list.start + skipped}`);
}

/** Other programs number a list themselves. */
function dropNumbers(page: ParentNode): void {
  for (const number of page.querySelectorAll('ol .point-number')) {
    const item = number.closest('li');
    const list = item?.parentElement;
    const count = Number.parseInt(number.textContent, 10);
    if (list && count >= 0) list.setAttribute('start', `${count - [...list.children].indexOf(item)}`);
    number.remove();
  }
}

/** The path of a file can name somebody whom the words leave out, and whoever gets them would read it there. */
function dropPaths(elements: Iterable<Element>): Undo[] {
  return [...elements].flatMap((element) => [
    changeAttribute(element, 'title'),
    ...(element instanceof HTMLAnchorElement && !leadsOut(element) ? [changeAttribute(element, 'href')] : []),
  ]);
}

/** The browser has written down what is dragged before this event. */
document.addEventListener('dragstart', ({ dataTransfer }) => {
  const html = dataTransfer?.getData('text/html');
  if (!html) return;
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  dropNumbers(body);
  dropPaths(body.querySelectorAll(MAY_HOLD_PATH));
  dataTransfer?.setData('text/html', body.innerHTML);
  // A link by itself is dragged as its address, too.
  if (!dataTransfer?.getData('text/uri-list') || !body.querySelector('a:not([href])')) return;
  dataTransfer.clearData('text/uri-list');
  dataTransfer.setData('text/plain', body.textContent);
});

/**
 * Other programs know no direction "auto", and would begin an Arabic paragraph on the left. They leave out boxes, and the
 * buttons that sort a table. The result undoes it.
 */
function fitIntoDocument(page: ParentNode, selected?: Range): Undo {
  const find = <Found extends HTMLElement>(selector: string) =>
    [...page.querySelectorAll<Found>(selector)].filter(
      (element) => !selected || (selected.intersectsNode(element) && !element.isContentEditable),
    );
  const isCopied = (number: Element) => itemOf(number) !== itemOf(selected?.commonAncestorContainer);
  const numbers = find('.point-number').filter(isCopied);
  const added = find('ins');
  const struck = selected ? find('del').filter((each) => isMarkedAsStruck(each, added)) : [];
  const changes = [
    ...find(SKIPPABLE).map((part) => changeAttribute(part, 'style', 'content-visibility:visible')),
    ...find(TEXTS).map((text) => changeAttribute(text, 'dir', text.matches(':dir(rtl)') ? 'rtl' : 'ltr')),
    ...dropPaths(find(MAY_HOLD_PATH)),
    ...find<HTMLOListElement>('ol').map((list) => (selected ? keepNumber(list, selected) : () => undefined)),
    ...(isWithinItem(selected) ? [] : find('.task-list-item').map(drawBox)),
    ...find(CELL_BUTTONS).map(drawButton),
    ...find('.footnotes > h2, .footnotes a')
      .filter(({ textContent }) => WAY_TO_FOOTNOTES.test(textContent))
      .map((way) => drawAsText(way, '')),
    ...find('sup').map(drawRaised),
    ...(selected ? drawLineBreaks(selected) : []),
    ...struck.map(markStruck),
    swapElements(numbers.map((number) => [number, createTextOnly()])),
  ];
  return () => {
    for (const undo of changes) undo();
  };
}

/** What is selected in the window goes into a document of the user's, where the window's colours have no place. */
drawWhileCopied((range) => {
  const { commonAncestorContainer: place } = range;
  const part = place instanceof HTMLElement ? place : place.parentElement;
  const undoFitting = fitIntoDocument(document, range);
  const undoTexts = keepSelectedTexts(range);
  // To draw the whole window anew takes long in a long chat. The text's background is that of whatever lies behind it.
  part?.toggleAttribute('data-copying', true);
  for (let element = part; element; element = element.parentElement)
    element.toggleAttribute('data-behind-copying', true);
  return () => {
    undoTexts();
    undoFitting();
    part?.removeAttribute('data-copying');
    for (let element = part; element; element = element.parentElement)
      element.removeAttribute('data-behind-copying');
  };
});

function drawTable({ title, head, rows, formats = [] }: BlockTable): HTMLTableElement {
  const table = document.createElement('table');
  table.dir = 'auto';
  if (title) table.createCaption().textContent = title;
  for (const [index, texts] of [head, ...rows].entries()) {
    const row = table.insertRow();
    for (const [column, text] of texts.entries()) {
      const cell = document.createElement(index === 0 ? 'th' : 'td');
      cell.textContent = text;
      for (const [name, value] of Object.entries(formats[index - 1]?.[column] ?? {}))
        cell.setAttribute(name, String(value));
      row.append(cell);
    }
  }
  return table;
}

/** What the window draws from a block's JSON is a table, or else the name of what was seen there. */
async function readBlock(
  language: string,
  source: string,
  readFile: PlatformActions['onReadFile'],
): Promise<BlockTable | string | undefined> {
  async function readTable(): Promise<BlockTable | undefined> {
    const path = parseDataTableSpec(source)?.src;
    return readBlockTable(language, source, path && (await readFile?.(path)));
  }
  return (await readTable().catch(() => undefined)) ?? nameBlockFiles(language, source);
}

const LINE_ELEMENTS = { context: 'span', addition: 'ins', deletion: 'del' };

/** As the window draws them, which has no signs and headers. Within code, a mail or memory could not cross out any. */
function drawChanges(code: Element): void {
  const hunks = readDiffBlock(code.textContent)?.hunks.map(({ lines }) =>
    lines.map(({ kind, text }) => {
      const line = document.createElement('p');
      line.style.whiteSpace = 'pre-wrap';
      line.append(Object.assign(document.createElement(LINE_ELEMENTS[kind]), { textContent: text }));
      return line;
    }),
  );
  if (hunks) code.parentElement?.replaceWith(...hunks.flat());
}

async function drawBlock(code: Element, readFile: PlatformActions['onReadFile']): Promise<void> {
  const language = /\blanguage-([\w-]+)/.exec(code.className)?.[1] ?? '';
  if (language === 'diff') return drawChanges(code);
  const block = await readBlock(language, code.textContent ?? '', readFile);
  if (typeof block === 'string')
    code.parentElement?.replaceWith(Object.assign(document.createElement('p'), { textContent: block }));
  else if (block) code.parentElement?.replaceWith(drawTable(block));
}

const BLOCK = /^```([\w-]+)\n(.*?)\n```$/gms;

/**
 * Code, which stays as it is, or else figures in tags, or a link as agents name files. The path is of no use to others, and
 * has the name of the user in it.
 */
const CODE_OR_OWN_FORM =
  /^[ >]*(`{3,}|~{3,}).*?^[ >]*\1|`[^`\n]+`|!?\[([^[\]\n]+)\]\((?:<(?:[/~\\]|file:|[a-z]:[/\\])[^>\n]*>|(?:[/~\\]|file:|[a-z]:[/\\])(?:(?:(?!\]\(|\.\w{1,5}\))[^\n])*?[/\\]\2|(?:[^()\n]|\([^()\n]*\))*))\)|<su[bp]>[^<>]+<\/su[bp]>/gims;

/** The text as a program takes it that knows no formatting, such as a messenger. */
export async function markdownToText(
  markdown: string,
  readFile: PlatformActions['onReadFile'],
): Promise<string> {
  const texts = await Promise.all(
    [...markdown.matchAll(BLOCK)].map(async ([whole, language = '', source = '']) => {
      const block = (await readBlock(language, source, readFile)) ?? whole;
      if (typeof block === 'string') return block;
      const { title, head, rows } = block;
      return [title, cellsToMarkdown(head, rows)].filter(Boolean).join('\n\n');
    }),
  );
  return markdown
    .replace(BLOCK, () => texts.shift() ?? '')
    .replace(
      CODE_OR_OWN_FORM,
      (written: string, _fence, name?: string) =>
        name ?? (written.startsWith('<') ? withDrawnFigures(written) : written),
    );
}

/** The text as a document takes it. */
export async function markdownToHtml(
  markdown: string,
  readFile: PlatformActions['onReadFile'],
  writtenIn?: 'chat' | 'mail',
): Promise<string> {
  const drawing = document.createElement('div');
  const root = createRoot(drawing);
  flushSync(() =>
    root.render(
      <MarkdownRenderer mode="terminal" writtenIn={writtenIn}>
        {markdown}
      </MarkdownRenderer>,
    ),
  );
  const page = drawing.cloneNode(true) as HTMLElement;
  root.unmount();
  await Promise.all([...page.querySelectorAll('pre > code')].map((code) => drawBlock(code, readFile)));
  dropNumbers(page);
  fitIntoDocument(page);
  keepTexts(page);
  return page.innerHTML;
}
