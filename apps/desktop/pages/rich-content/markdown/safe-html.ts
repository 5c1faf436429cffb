import { filePathOfLink } from '@ostral/core/markdown/file-links';
import { escapeTagText } from '@ostral/core/text/escape-markup';
import type { Parent, RootContent } from 'mdast';
import { defaultUrlTransform } from 'react-markdown';
import { defaultSchema, type Options } from 'rehype-sanitize';

const LITERAL_TAG_CLASS = 'text-muted-foreground';

/** The tags and attributes that HTML inside markdown may use. */
export const SAFE_HTML_SCHEMA: Options = {
  ...defaultSchema,
  tagNames: [
    ...(defaultSchema.tagNames ?? []).filter((name) => name !== 'picture' && name !== 'source'),
    'u',
    'mark',
    'small',
    'caption',
  ],
  attributes: {
    ...defaultSchema.attributes,
    '*': ['align', 'colSpan', 'rowSpan', 'dir', 'lang', 'id', 'title'],
    code: [['className', /^language-./, 'math-inline', 'math-display']],
    details: ['open'],
    div: ['dataSectionId', 'dataHeadingLevel', ['className', 'markdown-section']],
    img: ['src', 'alt', 'width', 'height'],
    input: [['type', 'checkbox'], 'disabled', 'checked'],
    li: ['value', ['className', 'task-list-item']],
    ol: ['start', 'type', ['className', 'contains-task-list']],
    span: [['className', LITERAL_TAG_CLASS]],
  },
  // Addresses are judged by `safeUrl`, which knows the deep-link scheme.
  protocols: {},
};

export function safeUrl(url: string, attribute: string): string {
  // A drive's letter and the name in "app.ts:12" look like schemes. A click never navigates, so a "file:" link to another
  // host gets as far as the opener, whose refusal says why, and a telephone number as far as the text.
  const isKept =
    url.startsWith('ostral://') ||
    filePathOfLink(url) !== undefined ||
    (attribute === 'href' && /^(?:file:\/\/|tel:)/i.test(url));
  return isKept ? url : defaultUrlTransform(url);
}

/** "<Code>" is a place to fill in. A "markdown" wrapper is let through, and the sanitiser then leaves only its content. */
const PARSED_TAGS = new Set([...(SAFE_HTML_SCHEMA.tagNames ?? []), 'markdown']);
const TAG = /<\/?([a-z][^\s/<>]*)[^<>]*>?/gi;

/** Words that are no attributes, as in "a<b and c>d". */
function isProse(tag: string): boolean {
  const words = tag.replace(/"[^"]*"|'[^']*'/g, '');
  return /\s(?!(?:open|checked|disabled|hidden|reversed|nowrap)\b)[a-z]+(?=[\s>])/i.test(words);
}

function literalTag(tag: string): string {
  const escaped = escapeTagText(tag);
  return `<span class="${LITERAL_TAG_CLASS}">${escaped}</span>`;
}

/** The kinds of nodes in which HTML is a block, and has no lines. */
const HOLDS_BLOCKS = new Set(['root', 'blockquote', 'listItem']);

function showUnknownTags(parent: Parent): void {
  parent.children = parent.children.map((node): RootContent => {
    if ('children' in node) showUnknownTags(node);
    if (node.type !== 'html') return node;
    const [[, first = ''] = []] = node.value.matchAll(TAG);
    const value = node.value.replace(TAG, (tag, name: string) =>
      PARSED_TAGS.has(name) && !isProse(tag) ? tag : literalTag(tag),
    );
    // As in a letter that begins with "<Company>" above "<Street>".
    const isText = HOLDS_BLOCKS.has(parent.type) && first && !PARSED_TAGS.has(first);
    return isText
      ? { type: 'paragraph', children: [{ ...node, value: value.replaceAll('\n', '<br>') }] }
      : { ...node, value };
  });
}

/**
 * Turns every tag outside the allow-list into visible text, exactly as it was written, where the sanitiser
 * would silently drop it. This is presentation only: the sanitiser still decides what reaches the page.
 */
export function withLiteralUnknownTags() {
  return showUnknownTags;
}
