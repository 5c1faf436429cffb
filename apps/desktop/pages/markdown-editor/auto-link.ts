import { Extension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';

/** Brackets belong to it in pairs, as in "…/wiki/Bruch_(Mathematik)". */
const WEB_ADDRESS = /https?:\/\/(?:[^\s<>()]|\([^\s<>()]*\))*(?:[^\s<>().,;:!?'"]|\([^\s<>()]*\))/gi;

function findWebAddresses(doc: Node): DecorationSet {
  const links: Decoration[] = [];
  doc.descendants((node, position) => {
    if (node.type.spec.code || node.marks.some(({ type }) => type.spec.code || type.name === 'link'))
      return false;
    for (const { 0: href, index } of node.text?.matchAll(WEB_ADDRESS) ?? [])
      links.push(
        Decoration.inline(position + index, position + index + href.length, { nodeName: 'a', href }),
      );
    return true;
  });
  return DecorationSet.create(doc, links);
}

/** Draws web addresses as links. They stay plain text in the document, and so are saved bare. */
export const AutoLink = Extension.create({
  name: 'autoLink',
  addProseMirrorPlugins: () => [new Plugin({ props: { decorations: ({ doc }) => findWebAddresses(doc) } })],
});
