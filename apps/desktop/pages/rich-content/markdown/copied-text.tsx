import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { MarkdownRenderer } from './markdown-renderer';
import './copied-text.css';

const TEXTS = '[dir="auto"]:not(input, textarea)';
const LOCAL_LINKS = 'a[href]:not([href^="http" i], [href^="mailto:" i])';

/**
 * Other programs know no direction "auto", and would begin an Arabic paragraph on the left. Nor does a link to a file lead
 * anywhere from a document that is sent away. The result undoes it.
 */
function fitIntoDocument(
  page: ParentNode,
  isCopied: (element: HTMLElement) => boolean = () => true,
): () => void {
  const find = (selector: string) => [...page.querySelectorAll<HTMLElement>(selector)].filter(isCopied);
  const texts = find(TEXTS);
  const links = find(LOCAL_LINKS).map((link) => ({ link, href: link.getAttribute('href') ?? '' }));
  for (const text of texts) text.dir = text.matches(':dir(rtl)') ? 'rtl' : 'ltr';
  for (const { link } of links) link.removeAttribute('href');
  return () => {
    for (const text of texts) text.dir = 'auto';
    for (const { link, href } of links) link.setAttribute('href', href);
  };
}

/** What is selected in the window goes into a document of the user's, where the window's colours have no place. */
function copySelection(): void {
  const selection = getSelection();
  if (!selection?.rangeCount) return;
  const range = selection.getRangeAt(0);
  const { commonAncestorContainer: place } = range;
  const part = place instanceof HTMLElement ? place : place.parentElement;
  const undo = fitIntoDocument(
    document,
    (element) => range.intersectsNode(element) && !element.isContentEditable,
  );
  // To draw the whole window anew takes long in a long chat. The text's background is that of whatever lies behind it.
  part?.toggleAttribute('data-copying', true);
  for (let element = part; element; element = element.parentElement)
    element.toggleAttribute('data-behind-copying', true);
  // The browser reads the selection once this event is over.
  setTimeout(() => {
    undo();
    part?.removeAttribute('data-copying');
    for (let element = part; element; element = element.parentElement)
      element.removeAttribute('data-behind-copying');
  });
}

document.addEventListener('copy', copySelection);

/** The text as a document takes it. */
export function markdownToHtml(markdown: string): string {
  const page = document.createElement('div');
  const root = createRoot(page);
  flushSync(() => root.render(<MarkdownRenderer mode="terminal">{markdown}</MarkdownRenderer>));
  fitIntoDocument(page);
  const html = page.innerHTML;
  root.unmount();
  return html;
}
