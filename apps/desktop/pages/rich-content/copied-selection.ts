import { useEffect, useId } from 'react';
import { appToast } from '../ui/app-toast';
import { writeClipboard } from '../ui/use-copy';
import { useLatest } from '../ui/use-latest';
import { findWords } from './markdown/box-signs';
import { drawFarTexts, writeCopy } from './markdown/copied-text';
import { listFarTexts } from './markdown/far-text';

type Form = (drawn: HTMLElement) => Node | undefined;

/** What some elements are copied as, by their `data-copied-as`. */
const forms = new Map<string, Form>();

/** For an element that other programs take in another form than the window draws. */
export function useCopiedForm(form: Form): string {
  const id = useId();
  const latest = useLatest(form);
  useEffect(() => {
    forms.set(id, (drawn) => latest.current(drawn));
    return () => void forms.delete(id);
  }, [id, latest]);
  return id;
}

/** For what is drawn from a text that others read as it was written. */
export const useCopiedSource = (write: () => string): string =>
  useCopiedForm(() => Object.assign(document.createElement('pre'), { textContent: write() }));

const elementOf = (node: Node) => (node instanceof Element ? node : node.parentElement);

/** The lines of a comparison are none. */
const cellOf = (node: Node) => elementOf(node)?.closest('table:not([data-diff-style]) :is(td, th)');

const sizeOf = ({ nodeValue, childNodes }: Node) => (nodeValue ?? childNodes).length;

/** Nothing of what the selection only touches, and all of a cell, since half a figure is another one. */
function selectWhole(range: Range): void {
  while (!range.collapsed && range.endOffset === 0) range.setEndBefore(range.endContainer);
  while (!range.collapsed && range.startOffset === sizeOf(range.startContainer))
    range.setStartAfter(range.startContainer);
  const [first, last] = [cellOf(range.startContainer), cellOf(range.endContainer)];
  if (first === last) return;
  if (first) range.setStartBefore(first);
  if (last) range.setEndAfter(last);
}

/** Whoever selects a task from its first word on has its box, too. */
function selectBox(range: Range): void {
  const { startContainer, startOffset } = range;
  const item = elementOf(startContainer)?.closest('.task-list-item');
  const words = item ? findWords(item) : undefined;
  if (item && words === startContainer && !words.data.slice(0, startOffset).trim()) range.setStart(item, 0);
}

/** Where lines and blanks are shown as they were written. */
const AS_WRITTEN = 'pre, [class*="whitespace-pre"]';
/** What a part of it needs around it to be read as such. */
const FRAME = `ol, ul, table, thead, tbody, tr, blockquote, p, ${AS_WRITTEN}`;

/** Drawn apart, so that nothing in the window changes. */
function drawSelected(selected: Range): HTMLElement {
  const range = selected.cloneRange();
  selectWhole(range);
  selectBox(range);
  const { startContainer: row, startOffset, commonAncestorContainer } = range;
  let place = elementOf(commonAncestorContainer);
  const page = document.createElement('div');
  page.className = place?.getAttribute('class') ?? '';
  page.append(range.cloneContents());
  const farBoxes = page.querySelectorAll('[data-plain-words]');
  const farTexts = farBoxes.length > 0 ? drawFarTexts(listFarTexts(range)) : [];
  for (const [index, box] of farBoxes.entries()) box.replaceWith(farTexts[index] ?? '');
  for (const drawn of page.querySelectorAll<HTMLElement>('[data-copied-as]'))
    drawn.replaceWith(forms.get(drawn.dataset.copiedAs ?? '')?.(drawn) ?? '');
  const hasLines = /\n|^\s|\s\s/.test(page.textContent) && place?.closest(AS_WRITTEN);
  // What is selected within a line is only words of it.
  if (!hasLines && !page.querySelector('p, li, td, th, div')) place = null;
  for (; place; place = place.parentElement?.closest(FRAME) ?? null) {
    if (!place.matches(FRAME)) continue;
    const around = place.cloneNode() as Element;
    around.append(...page.childNodes);
    page.append(around);
  }
  // In several rows, cells stay in their columns. By their class, those that are not seen are left out.
  if (row instanceof HTMLTableRowElement && row !== commonAncestorContainer)
    for (const { className } of [...row.cells].slice(0, startOffset).reverse())
      page.querySelector('tr')?.prepend(Object.assign(document.createElement('td'), { className }));
  return page;
}

/** The browser lets a page copy for five seconds after a key or a click. */
const MAX_WAIT_MS = 4000;

/** Whether something selected that was far from the view is still being drawn. */
const isLoading = (selected: Range) =>
  [...document.querySelectorAll('[data-loading]')].some((block) => selected.intersectsNode(block));

let latestCopy: Event | undefined;

/** What is copied last is what the user wants to paste. */
async function copyOnceDrawn(selected: Range, event: Event): Promise<{ html: string; text: string }> {
  const latest = performance.now() + MAX_WAIT_MS;
  while (isLoading(selected) && performance.now() < latest)
    await new Promise((resolve) => requestAnimationFrame(resolve));
  if (event !== latestCopy) throw new Error('Something else was copied');
  if (isLoading(selected))
    appToast.warning('Some of what you copied was still loading', {
      description: 'It is missing from the copy. Copy it again in a moment.',
    });
  return writeCopy(drawSelected(selected));
}

/** Fields and editors copy by themselves. */
function copySelection(event: ClipboardEvent): void {
  const selection = getSelection();
  if (!selection || selection.isCollapsed || event.defaultPrevented) return;
  const selected = selection.getRangeAt(0).cloneRange();
  if (elementOf(selected.commonAncestorContainer)?.closest('[contenteditable], .pdf-text-layer')) return;
  event.preventDefault();
  if (isLoading(selected)) {
    const copy = copyOnceDrawn(selected, event);
    void writeClipboard(
      copy.then(({ text }) => text),
      copy.then(({ html }) => html),
    ).catch(() => undefined);
    return;
  }
  const { html, text } = writeCopy(drawSelected(selected));
  event.clipboardData?.setData('text/html', html);
  event.clipboardData?.setData('text/plain', text);
}

document.addEventListener('copy', copySelection);
for (const type of ['copy', 'cut'])
  document.addEventListener(
    type,
    (event) => {
      latestCopy = event;
    },
    { capture: true },
  );
