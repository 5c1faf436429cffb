function isSearchable({ parentElement: parent }: Node): boolean {
  // A match that cannot be seen would be counted and stepped onto. Text that is not drawn yet may lose its match.
  return (
    parent !== null &&
    !parent.closest('[data-find-bar], [data-plain-words], script, style, .sr-only') &&
    parent.checkVisibility?.() !== false
  );
}

/** Every place in the page that holds the query, taken literally and in any case. A match never spans two nodes. */
export function findTextRanges(query: string): StaticRangeInit[] {
  if (!query) return [];
  const pattern = new RegExp(query.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'), 'gi');
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  const ranges: StaticRangeInit[] = [];
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const matches = [...(node.textContent ?? '').matchAll(pattern)];
    if (matches.length === 0 || !isSearchable(node)) continue;
    for (const { index, 0: text } of matches) {
      const endOffset = index + text.length;
      ranges.push({ startContainer: node, startOffset: index, endContainer: node, endOffset });
    }
  }
  return ranges;
}
