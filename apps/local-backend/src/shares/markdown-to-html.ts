import { isTooDeep } from '@ostral/core/markdown/markdown-depth';
import { withModelMarkdown } from '@ostral/core/markdown/model-markdown';
import { withTextAsTyped } from '@ostral/core/markdown/typed-text';
import { createElement, type ReactNode } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import Markdown, { type Components, type Options } from 'react-markdown';
import remarkGfm from 'remark-gfm';
import remarkMath from 'remark-math';

type Plugins = NonNullable<Options['remarkPlugins']>;

const WEB_OR_MAIL = /^(https?|mailto):/i;

const ELEMENTS: Components = {
  // A link to a file leads nowhere from a page of its own.
  a: ({ href = '', children }): ReactNode =>
    WEB_OR_MAIL.test(href) ? createElement('a', { href, rel: 'noreferrer' }, children) : children,
  img: ({ alt }) => alt,
  table: ({ children }) =>
    createElement('div', { className: 'table' }, createElement('table', undefined, children)),
};

const SYNTAX: Plugins = [
  [remarkGfm, { singleTilde: false }],
  [remarkMath, { singleDollarTextMath: false }],
];

/** HTML in the text shows as it was written. */
export function markdownToHtml(text: string, isTyped: boolean): string {
  const remarkPlugins = [isTyped ? withTextAsTyped : withModelMarkdown, ...SYNTAX];
  return renderToStaticMarkup(
    isTooDeep(text)
      ? createElement('p', undefined, text)
      : createElement(Markdown, { remarkPlugins, components: ELEMENTS, children: text }),
  );
}
