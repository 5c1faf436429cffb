import { nameBlockFiles } from '@ostral/core/blocks/block-files';
import { type BlockTable, readBlockTable } from '@ostral/core/blocks/block-table';
import { readDiffBlock } from '@ostral/core/blocks/unified-diff';
import { parseDataTableSpec } from '@ostral/core/tables/data-table-spec';
import { drawFigures, withDrawnFigures } from '@ostral/core/text/raised-figures';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { PlatformActions } from '../../platform/platform-actions';
import { keepTexts } from '../table/copied-cells';
import { cellsToMarkdown } from '../table/table-text';
import { boxSign, findWords } from './box-signs';
import { MarkdownRenderer } from './markdown-renderer';

const TEXTS = '[dir="auto"]';
/** A picture on a button is a sign, and its address can hold the path of a file. */
const UNSEEN = 'svg, input, button img, .select-none, .sr-only, [style*="display: none"]';
/** The window's own, to its footnotes and back. */
const WAY_TO_FOOTNOTES = /^(?:Footnotes|↩\d*)$/;

/** Not into the window, its files and its footnotes. */
const leadsOut = ({ href }: HTMLAnchorElement) =>
  /^(?:https?|mailto):/i.test(href) && !href.startsWith(location.origin);

/** The path of a file can name somebody whom the words leave out, and whoever gets them would read it there. */
function dropPaths(page: ParentNode): void {
  for (const element of page.querySelectorAll('a[href], [title]')) {
    element.removeAttribute('title');
    if (element instanceof HTMLAnchorElement && !leadsOut(element)) element.removeAttribute('href');
  }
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

/** The browser has written down what is dragged before this event. */
document.addEventListener('dragstart', ({ dataTransfer }) => {
  const html = dataTransfer?.getData('text/html');
  if (!html) return;
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  dropNumbers(body);
  dropPaths(body);
  dataTransfer?.setData('text/html', body.innerHTML);
  // A link by itself is dragged as its address, too.
  if (!dataTransfer?.getData('text/uri-list') || !body.querySelector('a:not([href])')) return;
  dataTransfer.clearData('text/uri-list');
  dataTransfer.setData('text/plain', body.textContent);
});

const WORDS = ':is(a, button, span, textarea, time)';
/** Without the window's styles, they would run into the words before them. */
const SET_APART = `:is(.flex, .inline-flex, .grid) > ${WORDS}, ${WORDS}:is(.block, .flex, .grid)`;

const runsOn = ({ previousSibling, textContent }: HTMLElement) =>
  /\S$/.test(previousSibling?.textContent ?? '') && /^\S/.test(textContent);

/** A drawing of the window as other programs take it: they know no direction "auto", no boxes and no buttons. */
export function fitIntoDocument(page: ParentNode): void {
  const find = <Found extends HTMLElement>(selector: string) => [...page.querySelectorAll<Found>(selector)];
  for (const formula of find('.katex, .math-inline'))
    formula.replaceWith((formula.querySelector('annotation') ?? formula).textContent);
  for (const box of find<HTMLInputElement>('.task-list-item input'))
    findWords(box.closest('li') ?? box)?.insertData(0, boxSign(box.checked));
  for (const way of find('.footnotes > h2, .footnotes a'))
    if (WAY_TO_FOOTNOTES.test(way.textContent)) way.remove();
  for (const unseen of find(UNSEEN)) unseen.remove();
  for (const words of find(SET_APART).filter(runsOn)) words.before(' ');
  for (const field of find('button, textarea')) field.replaceWith(...field.childNodes);
  for (const text of find(TEXTS)) text.dir = text.matches(':dir(rtl)') ? 'rtl' : 'ltr';
  // "$900" with its first footnote would be $9001.
  for (const raised of find('sup')) raised.replaceWith(drawFigures(raised.textContent, 'sup') ?? raised);
  dropPaths(page);
}

/** Whose lines and blanks are shown. To ask the browser for the style of each text takes seconds in a long chat. */
const AS_WRITTEN =
  'textarea, [class^="whitespace-pre"]:not(pre), [class*=" whitespace-pre"]:not(pre), [class*="[&_p]:whitespace-pre"] p';

/** Word knows no line breaks but a page's own, where a mail may stand as it was written. */
function drawLineBreaks(page: HTMLElement): void {
  const texts = document.createTreeWalker(page, NodeFilter.SHOW_TEXT);
  const broken: Text[] = [];
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    const parent = text.data.trim().includes('\n') ? text.parentElement : null;
    if (parent?.closest(AS_WRITTEN) && !parent.closest('pre, td, th')) broken.push(text);
  }
  for (const text of broken) {
    const lines = text.data.split('\n');
    text.replaceWith(
      ...lines.flatMap((line, index) => (index ? [document.createElement('br'), line] : [line])),
    );
  }
}

/** What the window strikes out. A removed line is no such word, unless the new one stands beside it. */
const findStruck = (page: HTMLElement) =>
  [...page.querySelectorAll('del')].filter(
    (words) => !words.closest('[data-block]') || page.querySelector('ins'),
  );

/** Plain text has nothing struck out: "3%" would hold as well as the "8%" behind it. */
function readText(page: HTMLElement): string {
  const marks = findStruck(page).flatMap((words) => {
    const pair = [new Text('~~'), new Text('~~')] as const;
    words.before(pair[0]);
    words.after(pair[1]);
    return pair;
  });
  // biome-ignore lint/performance/useDomNodeTextContent: the lines and tabs between its elements count
  const text = page.innerText.replaceAll('\u00a0', ' ');
  for (const mark of marks) mark.remove();
  return text;
}

/** A part of the window as HTML, and as it reads without. It is drawn apart, so that nothing there changes. */
export function writeCopy(page: HTMLElement): { html: string; text: string } {
  document.body.append(page);
  // What it holds as an element is the first text that it had.
  for (const field of page.querySelectorAll('textarea')) field.textContent = field.value;
  drawLineBreaks(page);
  fitIntoDocument(page);
  const asWritten = [...page.querySelectorAll<HTMLElement>(AS_WRITTEN)];
  // The window's own looks, by which it also leaves out what is far from the view.
  for (const element of [page, ...page.querySelectorAll(':is([class], [style]):not(.point-number)')]) {
    element.removeAttribute('class');
    element.removeAttribute('style');
  }
  for (const element of asWritten) element.style.whiteSpace = 'pre-wrap';
  keepTexts(page);
  const text = readText(page);
  page.remove();
  dropNumbers(page);
  return { html: page.innerHTML, text };
}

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
function readBlock(language: string, source: string, file?: string): BlockTable | string | undefined {
  try {
    return readBlockTable(language, source, file) ?? nameBlockFiles(language, source);
  } catch {
    return nameBlockFiles(language, source);
  }
}

async function readFileOf(source: string, readFile: PlatformActions['onReadFile']) {
  const path = parseDataTableSpec(source)?.src;
  return path ? await readFile?.(path).catch(() => undefined) : undefined;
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

function drawBlock(code: Element, file?: string): void {
  const language = /\blanguage-([\w-]+)/.exec(code.className)?.[1] ?? '';
  if (language === 'diff') drawChanges(code);
  const block = readBlock(language, code.textContent, file);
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
      const block = readBlock(language, source, await readFileOf(source, readFile)) ?? whole;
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

function drawApart(texts: string[], writtenIn?: 'chat' | 'mail'): HTMLElement {
  const drawing = document.createElement('div');
  const root = createRoot(drawing);
  flushSync(() =>
    root.render(
      texts.map((text, index) => (
        <MarkdownRenderer key={index} mode="terminal" writtenIn={writtenIn}>
          {text}
        </MarkdownRenderer>
      )),
    ),
  );
  const page = drawing.cloneNode(true) as HTMLElement;
  root.unmount();
  return page;
}

const findBlocks = (page: HTMLElement) => [...page.querySelectorAll('pre > code')];

/** Each in an element of its own, as they are copied. */
export function drawFarTexts(texts: string[]): Element[] {
  const page = drawApart(texts, 'chat');
  for (const code of findBlocks(page)) drawBlock(code);
  return [...page.children];
}

/** The text as a document takes it. */
export async function markdownToHtml(
  markdown: string,
  readFile: PlatformActions['onReadFile'],
  writtenIn?: 'chat' | 'mail',
): Promise<string> {
  const page = drawApart([markdown], writtenIn);
  await Promise.all(
    findBlocks(page).map(async (code) => drawBlock(code, await readFileOf(code.textContent, readFile))),
  );
  dropNumbers(page);
  fitIntoDocument(page);
  keepTexts(page);
  return page.innerHTML;
}
