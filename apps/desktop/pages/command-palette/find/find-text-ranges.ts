function isSearchable({ parentElement: parent }: Node): boolean {
  // A match that cannot be seen would be counted and stepped onto.
  return (
    parent !== null &&
    !parent.closest('[data-find-bar], script, style, .sr-only') &&
    parent.checkVisibility?.() !== false
  );
}

/** Every place in the page that holds the query, taken literally and in any case. A match never spans two nodes. */
export function findTextRanges(query: string): Range[] {
  if (!query) return [];
  const pattern = new RegExp(query.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'), 'gi');
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  const ranges: Range[] = [];
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const matches = [...(node.textContent ?? '').matchAll(pattern)];
    if (matches.length === 0 || !isSearchable(node)) continue;
    for (const { index, 0: text } of matches) {
      const range = document.createRange();
      range.setStart(node, index);
      range.setEnd(node, index + text.length);
      ranges.push(range);
    }
  }
  return ranges;
}
