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

/** For each mark the parser searches all that follow in the paragraph, which takes it minutes where there are many. */
const CROWDED_MARK = /^(?:\*+|_+|~+)(?=(?:[^*_~]*[*_~]){1000})/;

const CrowdedMarkAsText = Extension.create({
  name: 'crowdedMarkAsText',
  markdownTokenizer: {
    name: 'crowdedMarkAsText',
    level: 'inline',
    start: () => -1,
    tokenize(source) {
      const raw = CROWDED_MARK.exec(source)?.[0];
      return raw === undefined ? undefined : { type: 'text', raw, text: raw };
    },
  },
});

function blockAsText(markdownTokenName: string) {
  return Extension.create({
    name: `${markdownTokenName}AsText`,
    markdownTokenName,
    parseMarkdown: ({ raw = '' }) => ({ type: 'paragraph', content: [{ type: 'text', text: raw.trim() }] }),
  });
}

/** One or more. The address may stand on the next line. */
const LINK_DEFINITIONS = /^(?: {0,3}\[(?:\\[\s\S]|[^[\]\\])+\]:[^\S\n]*\n?[^\S\n]*\S.*(?:\n|$))+/;

/** Taken before the parser sees it, so that the links which refer to it stay as they were written too. */
const LinkDefinition = blockAsText('linkDefinition').extend({
  markdownTokenizer: {
    name: 'linkDefinition',
    level: 'block',
    start: () => -1,
    tokenize(source: string) {
      const raw = LINK_DEFINITIONS.exec(source)?.[0];
      return raw === undefined ? undefined : { type: 'linkDefinition', raw };
    },
  },
});

/** The editor would drop a link whose text is empty or a picture, and the address of one that holds another. */
const UndrawnLinkAsText = Extension.create({
  name: 'undrawnLinkAsText',
  // Before the link's own.
  priority: 1001,
  markdownTokenName: 'link',
  parseMarkdown({ raw = '', tokens = [], href, title }, { parseInline, applyMark }) {
    const content = parseInline(tokens);
    const holdsLink = content.some(({ marks }) => marks?.some(({ type }) => type === 'link'));
    return content.some(({ text }) => text) && !holdsLink
      ? applyMark('link', content, { href, title })
      : { type: 'text', text: raw };
  },
});

/** The editor would drop HTML and link definitions, and "<name>" is seldom meant as a tag. They all stay text. */
export const LITERAL_MARKUP = [
  InlineTagAsText,
  SingleTildeAsText,
  CrowdedMarkAsText,
  UndrawnLinkAsText,
  blockAsText('html'),
  LinkDefinition,
];
