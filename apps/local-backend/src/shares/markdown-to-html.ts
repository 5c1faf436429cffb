import { nameBlockFiles } from '@ostral/core/blocks/block-files';
import { readBlockTable } from '@ostral/core/blocks/block-table';
import { withBoundsAsText } from '@ostral/core/markdown/bounds-as-text';
import { withGapsAsText } from '@ostral/core/markdown/gaps-as-text';
import { withListMarksAsText } from '@ostral/core/markdown/list-marks';
import { isTooDeep } from '@ostral/core/markdown/markdown-depth';
import { withModelMarkdown } from '@ostral/core/markdown/model-markdown';
import { withProductsAsText } from '@ostral/core/markdown/products-as-text';
import { withStruckWords } from '@ostral/core/markdown/struck-words';
import { withTextDirection } from '@ostral/core/markdown/text-direction';
import { withTextAsTyped } from '@ostral/core/markdown/typed-text';
import { withUnusedDefinitions } from '@ostral/core/markdown/unused-definitions';
import { withWrittenLines } from '@ostral/core/markdown/written-lines';
import { createElement, type ReactNode } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import Markdown, { type Components, type Options } from 'react-markdown';
import remarkGfm from 'remark-gfm';
import remarkMath from 'remark-math';

type Plugins = NonNullable<Options['remarkPlugins']>;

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

const GFM: Plugins = [[remarkGfm, { singleTilde: false }], withStruckWords, withGapsAsText];
const TYPED: Plugins = [...GFM, withTextAsTyped, withProductsAsText];
const ANSWERED: Plugins = [
  withModelMarkdown,
  ...GFM,
  [remarkMath, { singleDollarTextMath: false }],
  withListMarksAsText,
  withBoundsAsText,
  withProductsAsText,
  withUnusedDefinitions,
  withWrittenLines,
];

/** Any other HTML in the text shows as it was written. */
export function markdownToHtml(text: string, isTyped: boolean): string {
  const plugins = {
    remarkPlugins: isTyped ? TYPED : ANSWERED,
    rehypePlugins: [withTextDirection],
  };
  return renderToStaticMarkup(
    isTooDeep(text)
      ? createElement('p', undefined, text)
      : createElement(Markdown, { ...plugins, components: ELEMENTS, children: text }),
  );
}
