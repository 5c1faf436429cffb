import { decodeHtmlEntities } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { IS_ADDRESS } from './auto-link';
import { linkTargetOf } from './link-targets';

/** A draft is rid of these, but an entity in it can still stand for one. */
const UNDRAWN = /[\p{Cc}\p{Default_Ignorable_Code_Point}]/gu;
/** What sets off words in Markdown, and the minus of a raised figure. A plus is never drawn as a bullet. */
const SIGNS = /[\s!-*,-/:-@[-`{-~−]/g;
const TEXT_SIGNS = /[*_`\\]/g;
/** A ticked box, a blank, and the tags around figures that are drawn raised. */
const WORDLESS = /\[x\](?!\()|&nbsp;|<\/?su[bp]>/gi;
/** A link whose text is where it leads. An address is drawn once, and the name of a file is not. */
const BARE_LINK = /\[([^[\]]+)\]\((?:mailto:|http:\/\/)?\1\)/g;

/** What the editor draws, and the link targets that are listed below it, in the order of the Markdown. */
function drawnText(doc: Node): string {
  const drawn: string[] = [];
  doc.descendants((node, _position, parent, index) => {
    const { type, attrs, text = '', marks } = node;
    if (parent?.type.name === 'orderedList') drawn.push(`${parent.attrs.start + index}`);
    if (type.name === 'codeBlock') drawn.push(attrs.language ?? '');
    if (type.name === 'image') drawn.push(attrs.source);
    drawn.push(text);
    const link = marks.find((mark) => mark.type.name === 'link');
    const next = parent?.maybeChild(index + 1);
    if (link && !link.isInSet(next?.marks ?? [])) drawn.push(linkTargetOf(node));
  });
  return drawn.join('').replace(UNDRAWN, '');
}

function wordsOf(text: string): string {
  return decodeHtmlEntities(text).replace(WORDLESS, '').normalize('NFKC').replace(SIGNS, '');
}

/** False where the words of the Markdown are not just those to be seen, whatever the reason. */
export function showsAllWords(doc: Node, markdown: string): boolean {
  const written = markdown
    .replace(UNDRAWN, '')
    .replace(TEXT_SIGNS, '')
    .replace(BARE_LINK, (link, text) => (IS_ADDRESS.test(text) ? text : link));
  return wordsOf(drawnText(doc)) === wordsOf(written);
}
