import { isTooDeep } from '@ostral/core/markdown/markdown-depth';
import { HTML, MESSAGE, TYPED_TEXT } from '@ostral/core/markdown/markdown-plugins';
import { without } from '@ostral/core/markdown/without';
import katex from 'katex';
import { createElement, type ReactNode } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import Markdown, { type Components } from 'react-markdown';
import type { PluggableList } from 'unified';
import { withDrawnBlocks } from './drawn-blocks';

const MATH = /\bmath-(inline|display)\b/;
const WEB_OR_MAIL = /^(https?|mailto):/i;

/** A formula as MathML, which needs neither scripts nor styles. One that is wrong shows as its source. */
function typesetMath(tex: string, displayMode: boolean): ReactNode {
  try {
    const __html = katex.renderToString(tex, {
      displayMode,
      output: 'mathml',
      strict: 'ignore',
      maxSize: 20,
    });
    return createElement('span', {
      className: displayMode ? 'formula' : undefined,
      dangerouslySetInnerHTML: { __html },
    });
  } catch {
    return createElement('code', undefined, tex);
  }
}

const ELEMENTS: Components = {
  // A link to a file leads nowhere from a page of its own.
  a: ({ href = '', children }): ReactNode =>
    WEB_OR_MAIL.test(href) ? createElement('a', { href, rel: 'noreferrer' }, children) : children,
  img: ({ alt }) => alt,
  code({ node: _, ...props }) {
    const [, kind] = MATH.exec(props.className ?? '') ?? [];
    return kind
      ? typesetMath(String(props.children).trim(), kind === 'display')
      : createElement('code', props);
  },
  pre({ node, ...props }) {
    const [code] = node?.children ?? [];
    const isMath = code?.type === 'element' && MATH.test(String(code.properties.className));
    return isMath ? props.children : createElement('pre', props);
  },
  // The numbers are text. Whatever is copied from a page without scripts would have those of its list as well.
  ol: ({ dir, style, children }) => createElement('ul', { dir, style, className: 'numbered' }, children),
  table: ({ children }) =>
    createElement('div', { className: 'table' }, createElement('table', { dir: 'auto' }, children)),
};

/** A block of HTML would have no lines. */
const PAGE_ANSWER: PluggableList = [...MESSAGE, without('htmlFlow')];

/** Any other HTML in the text shows as it was written. */
export function markdownToHtml(text: string, isTyped: boolean): string {
  const plugins = {
    remarkPlugins: isTyped ? TYPED_TEXT : PAGE_ANSWER,
    rehypePlugins: [...HTML, withDrawnBlocks],
  };
  return renderToStaticMarkup(
    isTooDeep(text)
      ? createElement('p', undefined, text)
      : createElement(Markdown, { ...plugins, components: ELEMENTS, children: text }),
  );
}
