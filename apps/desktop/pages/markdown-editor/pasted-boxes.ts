import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';
import { boxSign, findWords } from '../rich-content/markdown/box-signs';

const BOX = /^\s*([☐☑☒])\s*/;
const BOX_TAG = /<input\b[^>]*\btype=["']?checkbox\b[^>]*>/gi;
const ITEM_AS_BOX = /<li\b[^>]*\baria-checked=["']?(true|false)\b[^>]*>/gi;

const withBoxSigns = (html: string) =>
  html
    .replace(BOX_TAG, (tag) => boxSign(/\schecked\b/i.test(tag)))
    .replace(ITEM_AS_BOX, (tag, isTicked) => tag + boxSign(isTicked === 'true'));

/** The editor would drop the boxes of other programs. */
export const PastedBoxes = Extension.create({
  name: 'pastedBoxes',
  addProseMirrorPlugins: () => [new Plugin({ props: { transformPastedHTML: withBoxSigns } })],
});

/** A list in which each item begins with a box is one of tasks. Any other box stays a sign in the text. */
export function readTasks(list: HTMLElement): false | null {
  const items = [...list.children].map((item) => ({
    item,
    box: BOX.exec(findWords(item)?.data ?? '')?.[1],
  }));
  if (items.length === 0 || items.some(({ box }) => !box)) return false;
  for (const { item, box } of items) {
    item.setAttribute('data-type', 'taskItem');
    item.setAttribute('data-checked', `${box !== '☐'}`);
  }
  return null;
}

export function withoutBox(item: HTMLElement): HTMLElement {
  const words = findWords(item);
  if (words) words.data = words.data.replace(BOX, '');
  return item;
}
