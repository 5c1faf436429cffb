/*
 * Places ready-made markup in a div or span and records its declared source in a data attribute.
 */
import { type ComponentProps, createElement } from 'react';

interface TrustedMarkup {
  html: string;
  /** Who built or cleaned the markup. Nothing else may be placed in a page as HTML. */
  source:
    | 'code-highlighter'
    | 'mermaid-rendered-svg'
    | 'sanitized-entity-icon-svg'
    | 'sanitized-email-signature';
}

/**
 * Children are left out because React throws when an element has both children and inner HTML.
 */
type TrustedHtmlProps<Tag extends 'div' | 'span'> = TrustedMarkup & Omit<ComponentProps<Tag>, 'children'>;

function trustedElement<Tag extends 'div' | 'span'>(
  tag: Tag,
  { html, source, ...props }: TrustedHtmlProps<Tag>,
) {
  // The caller's props come first, so they cannot replace the source mark or the markup. The html
  // goes in unchanged.
  return createElement(tag, {
    ...props,
    'data-trusted-html-source': source,
    dangerouslySetInnerHTML: { __html: html },
  });
}

export function TrustedHtml(props: TrustedHtmlProps<'div'>) {
  return trustedElement('div', props);
}

export function TrustedHtmlInline(props: TrustedHtmlProps<'span'>) {
  return trustedElement('span', props);
}
