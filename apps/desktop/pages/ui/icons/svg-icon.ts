import DOMPurify from 'dompurify';
import type { IconDescriptor } from './icon-descriptor';

const PAINT = /(?:fill|stroke|color)\s*[=:]\s*["']?\s*([^"';\s>]+)/gi;
const NEUTRAL_PAINTS = new Set(['currentcolor', 'none', 'inherit', 'transparent']);

/** Anything in a CSS value that can fetch, apart from a reference within the document. Escapes could hide one. */
const OUTSIDE_CSS_REFERENCE = /url\(\s*(?!["']?#)|image-set|@import|\\/i;

function removeOutsideReferences(svg: Element): void {
  for (const element of [svg, ...svg.querySelectorAll('*')]) {
    for (const { name, value } of [...element.attributes]) {
      const isOutsideLink = name.endsWith('href') && !value.startsWith('#');
      if (isOutsideLink || OUTSIDE_CSS_REFERENCE.test(value)) element.removeAttribute(name);
    }
    if (element.localName === 'style' && OUTSIDE_CSS_REFERENCE.test(element.textContent ?? ''))
      element.remove();
  }
}

/** Drawn in the text colour alone. Styles would act on the page, so such an icon stays an image. */
function isColorable(svg: Element, markup: string): boolean {
  if (svg.matches('[style]') || svg.querySelector('style, [style]')) return false;
  const paints = [...markup.matchAll(PAINT)].map(([, paint = '']) => paint.toLowerCase());
  return paints.includes('currentcolor') && paints.every((paint) => NEUTRAL_PAINTS.has(paint));
}

/** An icon made of untrusted SVG text, free of active content; null when no safe drawing remains. */
export function svgToIcon(text: string): IconDescriptor | null {
  const fragment = DOMPurify.sanitize(text, {
    USE_PROFILES: { svg: true, svgFilters: true },
    ADD_TAGS: ['use'],
    FORBID_TAGS: ['a', 'image', 'feImage'],
    ALLOW_DATA_ATTR: false,
    RETURN_DOM_FRAGMENT: true,
  });
  const svg = fragment?.querySelector('svg');
  if (!svg) return null;
  removeOutsideReferences(svg);

  const value = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(svg))}`;
  if (!isColorable(svg, svg.outerHTML)) return { kind: 'file', value, colorable: false };
  for (const element of [svg, ...svg.querySelectorAll('[class]')]) element.removeAttribute('class');
  return { kind: 'file', value, colorable: true, rawSvg: svg.outerHTML };
}
