import { nameBlockFiles } from '@ostral/core/blocks/block-files';
import { type BlockTable, readBlockTable } from '@ostral/core/blocks/block-table';
import { type FileDiff, readDiffBlock } from '@ostral/core/blocks/unified-diff';
import { findTexts, TEXT_STYLE } from '@ostral/core/tables/text-cells';
import { COPIED_AS_TEXT } from '@ostral/core/tables/workbook-value';
import type { ExtraProps } from 'react-markdown';

type HtmlElement = NonNullable<ExtraProps['node']>;
type HtmlNode = HtmlElement['children'][number];
type HtmlParent = Pick<HtmlElement, 'children'>;

const element = (tagName: string, children: (HtmlNode | string)[], properties: object = {}): HtmlElement => ({
  type: 'element',
  tagName,
  properties: { ...properties },
  children: children.map((child) => (typeof child === 'string' ? { type: 'text', value: child } : child)),
});

const textOf = (node: HtmlNode): string =>
  node.type === 'text' ? node.value : 'children' in node ? node.children.map(textOf).join('') : '';

const elementsIn = ({ children }: HtmlParent) => children.filter((child) => child.type === 'element');

const findAll = (parent: HtmlParent, name: string): HtmlElement[] =>
  elementsIn(parent).flatMap((child) => (child.tagName === name ? child : findAll(child, name)));

const drawTable = ({ title, head, rows, formats = [] }: BlockTable): HtmlElement =>
  element('table', [
    ...(title ? [element('caption', [title])] : []),
    element('thead', [
      element(
        'tr',
        head.map((text) => element('th', [text])),
      ),
    ]),
    element(
      'tbody',
      rows.map((cells, row) =>
        element(
          'tr',
          cells.map((text, column) => element('td', [text], formats[row]?.[column])),
        ),
      ),
    ),
  ]);

const LINES = { context: 'span', addition: 'ins', deletion: 'del' };

function drawChanges({ hunks }: FileDiff): HtmlElement {
  const lines = hunks.flatMap(({ lines }, index) => [
    ...(index > 0 ? ['\n'] : []),
    ...lines.flatMap(({ kind, text }) => [element(LINES[kind], [text]), '\n']),
  ]);
  return element('pre', [element('code', lines)]);
}

function drawBlock(block: HtmlElement): HtmlElement {
  const [code] = elementsIn(block);
  const language = /language-([\w-]+)/.exec(String(code?.properties.className))?.[1];
  if (!code || !language) return block;
  const text = textOf(code);
  // They are not part of the chat.
  const files = nameBlockFiles(language, text);
  if (files) return element('p', [files], { className: 'result' });
  const changes = language === 'diff' && readDiffBlock(text);
  if (changes) return drawChanges(changes);
  const table = readBlockTable(language, text);
  return table ? drawTable(table) : block;
}

function drawBlocks(parent: HtmlParent): void {
  parent.children = parent.children.map((child) => {
    if (child.type !== 'element') return child;
    if (child.tagName === 'pre') return drawBlock(child);
    drawBlocks(child);
    return child;
  });
}

/**
 * A workbook that opens the page is told which cells are texts, and so is LibreOffice where a table is copied into it. What
 * Excel would have to be told there, no browser copies.
 */
function keepTexts(table: HtmlElement): void {
  const rows = findAll(table, 'tr').map(elementsIn);
  const isText = findTexts(rows.map((cells) => cells.map((cell) => textOf(cell).trim())));
  for (const [row, cells] of rows.entries())
    for (const [column, { properties }] of cells.entries())
      if (properties.sdnum ? properties.sdnum === COPIED_AS_TEXT.sdnum : isText[row]?.[column])
        Object.assign(properties, COPIED_AS_TEXT, { style: TEXT_STYLE });
}

/** Draws the blocks of an answer as the window does: tables, charts' data, files' names and changes. */
export function withDrawnBlocks() {
  return (page: HtmlParent) => {
    drawBlocks(page);
    for (const table of findAll(page, 'table')) keepTexts(table);
  };
}
