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

/** Scrolls every box around it, since the text of a single element can be longer and wider than the window. */
function scrollToMiddle(element: Element, placeOf: () => { x: number; y: number }): void {
  const page = element.ownerDocument;
  for (let box: Element | null = element; box; box = box.parentElement) {
    const { left, top } = box === page.documentElement ? new DOMRect() : box.getBoundingClientRect();
    const { x, y } = placeOf();
    const isBeside = x < left || x > left + box.clientWidth;
    // A text that is cut short stays as it is: the user could not scroll it back.
    const { overflowX, overflowY } = getComputedStyle(box);
    box.scrollBy(
      isBeside && overflowX !== 'hidden' ? x - left - box.clientWidth / 2 : 0,
      overflowY !== 'hidden' ? y - top - box.clientHeight / 2 : 0,
    );
  }
  const frame = page.defaultView?.frameElement;
  if (!frame) return;
  scrollToMiddle(frame, () => {
    const { left, top } = frame.getBoundingClientRect();
    const { x, y } = placeOf();
    return { x: left + x, y: top + y };
  });
}

export function showMatch({ startContainer, startOffset, endContainer, endOffset }: StaticRangeInit): void {
  const { parentElement } = startContainer;
  if (!parentElement) return;
  for (let fold = foldOf(parentElement); fold; fold = foldOf(parentElement)) fold.open = true;
  // Also has the browser lay out what was far away.
  parentElement.scrollIntoView({ block: 'center' });
  const match = new Range();
  // The text can have become shorter since it was searched.
  const within = ({ nodeValue }: Node, offset: number) => Math.min(offset, nodeValue?.length ?? 0);
  match.setStart(startContainer, within(startContainer, startOffset));
  match.setEnd(endContainer, within(endContainer, endOffset));
  scrollToMiddle(parentElement, () => {
    const { left, top, width } = match.getBoundingClientRect();
    return { x: left + width / 2, y: top };
  });
}

function blockOf({ parentElement }: Node): Element | null {
  let block = parentElement;
  while (block && INLINE.has(block.tagName)) block = block.parentElement;
  return block;
}

/** The texts and line breaks there, also those of an HTML page that is shown in it. */
function* readNodes(view: Element): Generator<Node> {
  const walker = document.createTreeWalker(view, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const page = node instanceof HTMLIFrameElement && canBeSeen(node) && node.contentDocument?.body;
    if (page) yield* readNodes(page);
    else if (node.nodeType === Node.TEXT_NODE || node.nodeName === 'BR') yield node;
  }
}

/** The texts of the page, or of the enlarged view that covers it, each with the bold words, links and formulas in it. */
function readPassages(): Passage[] {
  const passages: Passage[] = [];
  let passage: Passage | undefined;
  const view = document.querySelector('[data-find-bar]')?.closest('[role="dialog"]') ?? document.body;
  for (const node of readNodes(view)) {
    const block = blockOf(node);
    // A formula stands in the page a second time, for the ear.
    if (block?.namespaceURI?.endsWith('MathML')) continue;
    if (!passage || passage.block !== block) {
      passage = { block, text: '', nodes: [], ends: [] };
      passages.push(passage);
    }
    passage.text += node.nodeValue ?? '\n';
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
  /** A long text can hold a letter a hundred thousand times. */
  const known = new Map<Node, boolean>();
  const canBeFound = (node: Node) => {
    const isFindable = known.get(node) ?? isSearchable(node);
    known.set(node, isFindable);
    return isFindable;
  };
  for (const { text, nodes, ends } of readPassages()) {
    // Goes on from the last match: a long block of code has thousands of nodes, and of matches.
    let first = 0;
    for (const { index, 0: match } of text.matchAll(pattern)) {
      while (Number(ends[first]) <= index) first++;
      let last = first;
      while (Number(ends[last]) < index + match.length) last++;
      const [startContainer, endContainer] = [nodes[first], nodes[last]];
      if (!startContainer || !endContainer || !canBeFound(startContainer) || !canBeFound(endContainer))
        continue;
      const startOffset = index - (ends[first - 1] ?? 0);
      const endOffset = endContainer.nodeValue ? index + match.length - (ends[last - 1] ?? 0) : 0;
      ranges.push({ startContainer, startOffset, endContainer, endOffset });
    }
  }
  return ranges;
}
