import { phrasePattern } from '../../stores/app/sought-text-store';

/** What can stand within a sentence. */
const INLINE = new Set(
  'A ABBR B BDI BDO CITE CODE DEL DFN EM FONT I INS KBD MARK Q S SAMP SMALL SPAN STRONG SUB SUP U VAR'.split(
    ' ',
  ),
);

interface Passage {
  block: Element | null;
  text: string;
  nodes: Node[];
  /** The place in the text where each node ends. */
  ends: number[];
}

const foldOf = (element: Element) => element.closest<HTMLDetailsElement>('details:not([open])');

/** A match that cannot be seen would be counted and stepped onto. A folded one unfolds. */
function canBeSeen(element: Element | null): boolean {
  if (!element) return false;
  // Text that is not drawn yet may lose its match.
  if (element.checkVisibility?.({ visibilityProperty: true }) !== false) return true;
  return canBeSeen(foldOf(element)?.parentElement ?? null);
}

const isSearchable = ({ parentElement: parent }: Node) =>
  canBeSeen(parent) && !parent?.closest('[data-find-bar], [data-plain-words], script, style, .sr-only');

export function showMatch({ startContainer: { parentElement } }: StaticRangeInit): void {
  if (!parentElement) return;
  for (let fold = foldOf(parentElement); fold; fold = foldOf(parentElement)) fold.open = true;
  parentElement.scrollIntoView({ block: 'center' });
}

function blockOf({ parentElement }: Node): Element | null {
  let block = parentElement;
  while (block && INLINE.has(block.tagName)) block = block.parentElement;
  return block;
}

/** The texts of the page, or of the enlarged view that covers it, each with the bold words, links and formulas in it. */
function readPassages(): Passage[] {
  const passages: Passage[] = [];
  let passage: Passage | undefined;
  const view = document.querySelector('[data-find-bar]')?.closest('[role="dialog"]') ?? document.body;
  const walker = document.createTreeWalker(view, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const block = blockOf(node);
    // A formula stands in the page a second time, for the ear.
    if (block?.namespaceURI?.endsWith('MathML')) continue;
    if (!passage || passage.block !== block) {
      passage = { block, text: '', nodes: [], ends: [] };
      passages.push(passage);
    }
    passage.text += node.nodeValue;
    passage.nodes.push(node);
    passage.ends.push(passage.text.length);
  }
  return passages;
}

/** Every place there that holds the query, taken literally and in any case. A match never spans two blocks. */
export function findTextRanges(query: string): StaticRangeInit[] {
  if (!query) return [];
  const pattern = phrasePattern(query, 'gi');
  const ranges: StaticRangeInit[] = [];
  for (const { text, nodes, ends } of readPassages()) {
    // Goes on from the last match: a long block of code has thousands of nodes, and of matches.
    let first = 0;
    for (const { index, 0: match } of text.matchAll(pattern)) {
      while (Number(ends[first]) <= index) first++;
      let last = first;
      while (Number(ends[last]) < index + match.length) last++;
      const [startContainer, endContainer] = [nodes[first], nodes[last]];
      if (!startContainer || !endContainer || ![startContainer, endContainer].every(isSearchable)) continue;
      const startOffset = index - (ends[first - 1] ?? 0);
      const endOffset = index + match.length - (ends[last - 1] ?? 0);
      ranges.push({ startContainer, startOffset, endContainer, endOffset });
    }
  }
  return ranges;
}
