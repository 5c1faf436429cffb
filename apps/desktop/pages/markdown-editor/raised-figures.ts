/*
 * Turns figures in pasted sup, sub or vertically aligned span elements into Unicode raised or
 * lowered characters before the editor reads the HTML, dropping the element but keeping the tags
 * nested in it.
 */
import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';

const RAISED_OR_LOWERED = /<(sup|sub|span)\b([^>]*)>((?:<[^>]*>)*)([\d+−-]+)((?:<\/(?!\1\b)[^>]*>)*)<\/\1>/gi;
/**
 * Matches both strings below index for index, so hyphen and minus share one drawn sign.
 */
const SIGNS = '0123456789+-−';
const RAISED = '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻';
const LOWERED = '₀₁₂₃₄₅₆₇₈₉₊₋₋';

/** Markdown has no raised letters, and "10³" would become 103. */
function withRaisedFigures(html: string): string {
  return html.replace(RAISED_OR_LOWERED, (written, tag, attributes, start, figures: string, end) => {
    const place = tag === 'span' ? /vertical-align:\s*(su[pb])/i.exec(attributes)?.[1] : tag;
    if (!place) return written;
    const drawn = place.toLowerCase() === 'sup' ? RAISED : LOWERED;
    return start + figures.replace(/./g, (sign) => drawn.charAt(SIGNS.indexOf(sign))) + end;
  });
}

export const RaisedFigures = Extension.create({
  name: 'raisedFigures',
  addProseMirrorPlugins: () => [new Plugin({ props: { transformPastedHTML: withRaisedFigures } })],
});
