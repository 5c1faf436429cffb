import { escapePattern } from '@ostral/core/text/escape-pattern';

const STRUCK = 's, strike, del, [style*="line-through"]';

/**
 * A copied text as it is in the HTML beside it where the difference matters: words that were crossed out would otherwise read
 * as if they stood.
 */
export function markStruckWords(text: string, html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  if (!body.querySelector(STRUCK)) return text;
  const walker = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);
  let marked = '';
  let end = 0;
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const words = node.nodeValue?.match(/\S+/g);
    if (!words) continue;
    const pattern = new RegExp(words.map(escapePattern).join('\\s+'), 'g');
    pattern.lastIndex = end;
    const found = pattern.exec(text);
    if (!found) continue;
    const isStruck = node.parentElement?.closest(STRUCK);
    marked += text.slice(end, found.index) + (isStruck ? `~~${found[0]}~~` : found[0]);
    end = pattern.lastIndex;
  }
  return (marked + text.slice(end)).replace(/~~([^\S\n]*)~~/g, '$1');
}
