import { Extension, type Mark } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';
import { isMac } from '../platform/is-mac';
import { openLink } from '../platform/open-link';

/** Brackets belong to a web address in pairs, as in "…/wiki/Bruch_(Mathematik)". */
const ADDRESS =
  /(?<web>(?:https?:\/\/|\bwww\.)(?:[^\s<>()]|\([^\s<>()]*\))*(?:[^\s<>()](?<![.,;:!?'"])|\([^\s<>()]*\)))|[\w.+-]+@[a-z\d-]+(?:\.[a-z\d-]+)*\.[a-z\d]+/gi;

function leadTo(address: string, isWeb: boolean): string {
  if (!isWeb) return `mailto:${address}`;
  return /^http/i.test(address) ? address : `http://${address}`;
}

/** The name of a file beside a memory would lead to the window's own page, which no browser finds. */
const leadsOut = (href: string | null) => URL.canParse(href ?? '');

function findAddresses(doc: Node): DecorationSet {
  const links: Decoration[] = [];
  const title = isMac() ? '⌘-click to open' : 'Ctrl+click to open';
  doc.descendants((node, position) => {
    const link = node.marks.find(({ type }) => type.name === 'link');
    if (link && leadsOut(link.attrs.href))
      links.push(Decoration.inline(position, position + node.nodeSize, { title }));
    if (link || node.type.spec.code || node.marks.some(({ type }) => type.spec.code)) return false;
    for (const { 0: address, index, groups } of node.text?.matchAll(ADDRESS) ?? [])
      links.push(
        Decoration.inline(position + index, position + index + address.length, {
          nodeName: 'a',
          href: leadTo(address, groups?.web !== undefined),
          title,
        }),
      );
    return true;
  });
  return DecorationSet.create(doc, links);
}

const findLink = ({ target }: MouseEvent) => (target instanceof Element ? target.closest('a') : null);
const hasKey = (event: MouseEvent) => event.ctrlKey || event.metaKey;

/** A click in a link puts the caret there, where the window would open it. */
function openOnlyWithKey(event: MouseEvent): void {
  const link = findLink(event);
  if (!link) return;
  event.preventDefault();
  if (hasKey(event) && leadsOut(link.getAttribute('href'))) void openLink(link.href);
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
        handleDOMEvents: { click: (_view, event) => openOnlyWithKey(event) },
        // The editor would select the whole paragraph, which the next letter replaces.
        handleClick: (_view, _position, event) => hasKey(event) && findLink(event) !== null,
        decorations(state) {
          return this.getState(state);
        },
      },
    }),
  ],
});

/** What is drawn as a link by itself, unlike the name of a file or a site. */
const IS_ADDRESS = /^(?:https?:\/\/|www\.)|@/i;

/** Whether a link's text is its address. The browser copies "www.a.example" with a stroke at its end. */
export const isBare = (text: string, href: string) =>
  IS_ADDRESS.test(text) &&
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
  });
