import { nameBlockFiles } from '@ostral/core/blocks/block-files';
import { readBlockTable } from '@ostral/core/blocks/block-table';
import { isTooDeep } from '@ostral/core/markdown/markdown-depth';
import { ANSWER, TYPED_TEXT } from '@ostral/core/markdown/markdown-plugins';
import { withTextDirection } from '@ostral/core/markdown/text-direction';
import { createElement, type ReactNode } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import Markdown, { type Components } from 'react-markdown';

const WEB_OR_MAIL = /^(https?|mailto):/i;

const inTable = (...content: ReactNode[]) =>
  createElement('div', { className: 'table' }, createElement('table', { dir: 'auto' }, ...content));

const rowOf = (cell: 'td' | 'th', texts: string[], key?: number) =>
  createElement(
    'tr',
    { key },
    texts.map((text, index) => createElement(cell, { key: index }, text)),
  );

const ELEMENTS: Components = {
  // A link to a file leads nowhere from a page of its own.
  a: ({ href = '', children }): ReactNode =>
    WEB_OR_MAIL.test(href) ? createElement('a', { href, rel: 'noreferrer' }, children) : children,
  img: ({ alt }) => alt,
  table: ({ children }) => inTable(children),
  pre({ node, children }) {
    const [code] = node?.children ?? [];
    const [text] = code?.type === 'element' ? code.children : [];
    const language = code?.type === 'element' && String(code.properties.className).replace('language-', '');
    if (!language || text?.type !== 'text') return createElement('pre', undefined, children);
    // They are not part of the chat.
    const files = nameBlockFiles(language, text.value);
    if (files) return createElement('p', { className: 'result' }, files);
    const table = readBlockTable(language, text.value);
    if (!table) return createElement('pre', undefined, children);
    const { title, head, rows } = table;
    return inTable(
      title && createElement('caption', undefined, title),
      createElement('thead', undefined, rowOf('th', head)),
      createElement(
        'tbody',
        undefined,
        rows.map((row, index) => rowOf('td', row, index)),
      ),
    );
  },
};

/** Any other HTML in the text shows as it was written. */
export function markdownToHtml(text: string, isTyped: boolean): string {
  const plugins = {
    remarkPlugins: isTyped ? TYPED_TEXT : ANSWER,
    rehypePlugins: [withTextDirection],
  };
  return renderToStaticMarkup(
    isTooDeep(text)
      ? createElement('p', undefined, text)
      : createElement(Markdown, { ...plugins, components: ELEMENTS, children: text }),
  );
}
