/**
 * Most programs leave out a box that can be ticked, and what is still to do would read like what is done. So it is copied
 * as a sign.
 */
export const boxSign = (isTicked: boolean) => (isTicked ? '☑ ' : '☐ ');

/** Where the text of an item begins, unless it has none of its own. */
export function findWords(item: Element): Text | undefined {
  const texts = item.ownerDocument.createTreeWalker(item, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    if (text.data.trim()) return text.parentElement?.closest('li') === item ? text : undefined;
  }
}
