import { Extension } from '@tiptap/core';

/** The "<" of anything but an address in angle brackets. */
const TAG_START = /^<(?![^\s<>!?/][^\s<>]*[:@][^\s<>]*>)/;

const InlineTagAsText = Extension.create({
  name: 'inlineTagAsText',
  markdownTokenizer: {
    name: 'inlineTagAsText',
    level: 'inline',
    start: '<',
    tokenize: (source) => (TAG_START.test(source) ? { type: 'text', raw: '<', text: '<' } : undefined),
  },
});

/** As in "5~10 minutes". Only two strike out, here as in a chat. */
const SingleTildeAsText = Extension.create({
  name: 'singleTildeAsText',
  markdownTokenizer: {
    name: 'singleTildeAsText',
    level: 'inline',
    start: '~',
    tokenize: (source) => (/^~(?!~)/.test(source) ? { type: 'text', raw: '~', text: '~' } : undefined),
  },
});

/** "<name>" is seldom meant as a tag, which the editor would drop. */
export const LITERAL_MARKUP = [InlineTagAsText, SingleTildeAsText];
