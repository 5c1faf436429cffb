import { escapePattern } from '@ostral/core/text/escape-pattern';

const STRUCK = ['s', 'strike', 'del', '[style*="line-through"]'];
/** Excel says it of a whole cell in a style sheet. */
const STRUCK_CLASS = /\.[a-z][\w-]*(?=\s*\{[^}]*line-through)/gi;
/** The number of a list's item can stand there. Where the text lacks the words themselves, the same ones further on hold. */
const BEFORE_STRUCK = String.raw`\s*(?:(?<=^|\n)[^\S\n]*\S{1,5}[^\S\n]+)?`;

/**
 * A copied text as it is in the HTML beside it where the difference matters: words that were crossed out would otherwise read
 * as if they stood.
 */
export function markStruckWords(text: string, html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  const struck = [...STRUCK, ...(html.match(STRUCK_CLASS) ?? [])].join();
  if (!body.querySelector(struck)) return text;
  // No words of the page. The window copies its own marks in them, which are in the text already.
  for (const style of body.querySelectorAll('style')) style.remove();
  const walker = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);
  let marked = '';
  let end = 0;
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const words = node.nodeValue?.match(/\S+/g);
    if (!words) continue;
    const isStruck = node.parentElement?.closest(struck);
    const before = isStruck ? BEFORE_STRUCK : '[^]*?';
    const pattern = new RegExp(`(${before})(${words.map(escapePattern).join('\\s+')})`, 'y');
    pattern.lastIndex = end;
    const found = pattern.exec(text);
    if (!found) continue;
    const [, skipped = '', own = ''] = found;
    marked += skipped + (isStruck ? `~~${own}~~` : own);
    end = pattern.lastIndex;
  }
  return (marked + text.slice(end)).replace(/~~([^\S\n]*)~~/g, '$1');
}

/** For fields of plain text, whose own paste takes the words alone. */
export function pasteStruckWords(event: Pick<ClipboardEvent, 'clipboardData' | 'preventDefault'>): void {
  const text = event.clipboardData?.getData('text/plain') ?? '';
  const marked = markStruckWords(text, event.clipboardData?.getData('text/html') ?? '');
  if (marked === text) return;
  event.preventDefault();
  // Only the editing command puts the text on the undo stack.
  document.execCommand('insertText', false, marked.replace(/\r\n?/g, '\n'));
}
