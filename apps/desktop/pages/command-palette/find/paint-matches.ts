import './find-highlights.css';
import styles from './find-highlights.css?inline';

type Page = Window & typeof globalThis;

/** An HTML page that is shown in the window has styles and highlights of its own. */
function styleHighlights({ document: page, CSSStyleSheet }: Page): void {
  if (page === document || page.adoptedStyleSheets.length > 0) return;
  const color = getComputedStyle(document.documentElement).getPropertyValue('--info');
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(`:root { --info: ${color} } ${styles}`);
  page.adoptedStyleSheets = [sheet];
}

/** Paints through the browser's highlight registry, so that the page's elements stay as they are. Answers how to undo it. */
export function paintMatches(ranges: StaticRangeInit[], active: StaticRangeInit): () => void {
  const all = new Highlight();
  // The browser would go through every live range at each change of the page.
  for (const range of ranges) all.add(new StaticRange(range));
  const pages = [...new Set(ranges.map(({ startContainer }) => startContainer.ownerDocument?.defaultView))];
  const registries = pages.flatMap((page) => {
    if (!page) return [];
    styleHighlights(page);
    return page.CSS.highlights;
  });
  for (const registry of registries)
    registry.set('find-match', all).set('find-active', new Highlight(new StaticRange(active)));
  return () => {
    for (const registry of registries) {
      registry.delete('find-match');
      registry.delete('find-active');
    }
  };
}
