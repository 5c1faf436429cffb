import { Extension, type Mark } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';

/** Brackets belong to a web address in pairs, as in "…/wiki/Bruch_(Mathematik)". */
const ADDRESS =
  /(?<web>(?:https?:\/\/|\bwww\.)(?:[^\s<>()]|\([^\s<>()]*\))*(?:[^\s<>().,;:!?'"]|\([^\s<>()]*\)))|[\w.+-]+@[a-z\d-]+(?:\.[a-z\d-]+)*\.[a-z\d]+/gi;

function leadTo(address: string, isWeb: boolean): string {
  if (!isWeb) return `mailto:${address}`;
  return /^http/i.test(address) ? address : `http://${address}`;
}

function findAddresses(doc: Node): DecorationSet {
  const links: Decoration[] = [];
  doc.descendants((node, position) => {
    if (node.type.spec.code || node.marks.some(({ type }) => type.spec.code || type.name === 'link'))
      return false;
    for (const { 0: address, index, groups } of node.text?.matchAll(ADDRESS) ?? [])
      links.push(
        Decoration.inline(position + index, position + index + address.length, {
          nodeName: 'a',
          href: leadTo(address, groups?.web !== undefined),
        }),
      );
    return true;
  });
  return DecorationSet.create(doc, links);
}

/** Draws the addresses of a text as links. */
export const AutoLink = Extension.create({
  name: 'autoLink',
  addProseMirrorPlugins: () => [
    new Plugin<DecorationSet>({
      state: {
        init: (_config, { doc }) => findAddresses(doc),
        apply: ({ docChanged, doc }, links) => (docChanged ? findAddresses(doc) : links),
      },
      props: {
        decorations(state) {
          return this.getState(state);
        },
      },
    }),
  ],
});

/** Whether a link's text is its address. The browser copies "www.a.example" with a stroke at its end. */
const isBare = (text: string, href: string) =>
  [text, `mailto:${text}`, `http://${text}`].some((address) => address === href || `${address}/` === href);

/** An address that stands for itself is text: who corrects it has corrected where it leads. */
export const withBareLinksAsText = (link: Mark) =>
  link.extend({
    parseHTML() {
      return [
        {
          tag: 'a[href]',
          skip: true,
          getAttrs: (element) => isBare(element.textContent, element.getAttribute('href') ?? '') && null,
        },
        ...(this.parent?.() ?? []),
      ];
    },
    parseMarkdown(token, helpers) {
      const words = helpers.parseInline(token.tokens ?? []);
      const text = words.map((word) => word.text).join('');
      return isBare(text, token.href ?? '') && !token.title ? words : (this.parent?.(token, helpers) ?? []);
    },
  });
