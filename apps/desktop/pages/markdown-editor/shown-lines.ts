/** Those that the editor takes for lines of their own. */
const LINES =
  'address, article, aside, blockquote, br, dd, div, dl, fieldset, figcaption, figure, footer, form, h1, h2, h3, h4, h5, h6, header, hgroup, hr, li, ol, p, pre, section, table, td, th, tr, ul';
const OTHER_LINES = 'center, details, dt, legend, main, nav, summary';
const LINE_DISPLAY = /^(?:-webkit-box|block|flex|flow-root|grid|list-item|table)/;

const styleOf = (element: Element | null) =>
  element?.hasAttribute('style') ? (element as HTMLElement).style : undefined;

/** By its style, by the box that it stands in, or by a tag that the editor does not know. */
function isLine(element: Element): boolean {
  const isBoxed = /^(?:flex|grid)$/.test(styleOf(element.parentElement)?.display ?? '');
  return (
    isBoxed ||
    element.matches(`${LINES}, ${OTHER_LINES}`) ||
    LINE_DISPLAY.test(styleOf(element)?.display ?? '')
  );
}

/** What parts a line from the one above, the weakest first. The editor knows how an item or a heading begins. */
const [NOTHING, BREAK, ROOM, STRUCTURE] = [0, 1, 2, 3];

const isPlainLine = (element: Element) => element.matches('div, p');

const isLarge = (size?: string) => Number.parseFloat(size ?? '') > 0;

/** What parts the element from the lines above and below it. LibreOffice names the lower margin of a paragraph alone. */
function partingsOf(element: Element): [number, number] | undefined {
  if (!isLine(element)) return undefined;
  if (element.matches(LINES) && !isPlainLine(element)) return [STRUCTURE, STRUCTURE];
  const style = styleOf(element);
  const usual = element.localName === 'p' ? '1em' : '';
  const above = [style?.marginTop || style?.marginBottom || usual, style?.paddingTop];
  const below = [style?.marginBottom || usual, style?.paddingBottom];
  return [above.some(isLarge) ? ROOM : BREAK, below.some(isLarge) ? ROOM : BREAK];
}

/** What takes room in a line, though it says nothing: an indentation for instance. */
function isFiller(node: Node): boolean {
  if (!(node instanceof Text)) return node instanceof HTMLImageElement;
  return node.data.includes('\u00a0') || /^pre/.test(styleOf(node.parentElement)?.whiteSpace ?? '');
}

/** The beginning of each line that has words, and what stands above it. */
function findLines(part: Node): { start: ChildNode; parting: number }[] {
  const lines: { start: ChildNode; parting: number }[] = [];
  let parting = STRUCTURE;
  let filler: ChildNode | undefined;
  function endLine(next: number): void {
    parting = Math.max(parting, next, filler ? ROOM : NOTHING);
    filler = undefined;
  }
  function visit(node: ChildNode): void {
    if (node instanceof Text && /\S/.test(node.data)) {
      if (parting) lines.push({ start: filler ?? node, parting });
      parting = NOTHING;
      filler = undefined;
    } else if (isFiller(node)) {
      if (parting) filler ??= node;
    } else if (node instanceof HTMLBRElement) {
      endLine(parting ? ROOM : BREAK);
    } else if (!(node instanceof Element) || styleOf(node)?.display !== 'none') {
      const [above, below] = (node instanceof Element && partingsOf(node)) || [];
      if (above) endLine(above);
      for (const child of node.childNodes) visit(child);
      if (below) endLine(below);
    }
  }
  for (const child of part.childNodes) visit(child);
  return lines;
}

/** The browser also copies the words for screen readers, which a page keeps in boxes of one pixel. */
export function dropUnseen(page: DocumentFragment): void {
  for (const element of page.querySelectorAll<HTMLElement>('[style]')) {
    const { width, height, overflow } = element.style;
    if (width === '1px' && height === '1px' && overflow) element.remove();
  }
}

/** A line without room above it is one of the paragraph there, whatever its tag: so mails and notes write their lines. */
export function drawLines(page: DocumentFragment): void {
  if (page.querySelector('[data-pm-slice]')) return;
  const isText = (node: Node) => !node.parentElement?.closest('pre');
  const lines = findLines(page).filter(({ start }) => isText(start));
  const drawn = [...page.querySelectorAll<HTMLElement>('br, div, p')].filter(isText);
  for (const line of drawn.filter((each) => each.localName === 'br' || isPlainLine(each)).reverse()) {
    const words = document.createElement('span');
    words.setAttribute('style', line.getAttribute('style') ?? '');
    words.append(...line.childNodes);
    const next = line.nextSibling;
    if (next instanceof Text && /^[ \t\r\n]+$/.test(next.data)) next.remove();
    line.replaceWith(words);
  }
  for (const { start, parting } of lines) {
    if (parting === BREAK) start.before(document.createElement('br'));
    if (parting === ROOM) start.before(document.createElement('div'));
  }
}

const HEADINGS = 'h1, h2, h3, h4, h5, h6';

/** A heading has one line. An item of a list begins with a paragraph: the editor would put an empty one above a heading. */
export function fitHeadings(page: DocumentFragment): void {
  for (const line of page.querySelectorAll(`:is(${HEADINGS}) :is(br, div)`)) line.replaceWith(' ');
  for (const item of page.querySelectorAll('li')) {
    const heading = findLines(item)[0]?.start.parentElement?.closest(HEADINGS);
    if (!heading) continue;
    const [line, words] = [document.createElement('p'), document.createElement('b')];
    words.append(...heading.childNodes);
    line.append(words);
    heading.replaceWith(line);
  }
}

/** Beside a block, the editor loses the blanks between words that are in none. */
export function wrapLooseWords(page: DocumentFragment): void {
  if (!page.querySelector(LINES) || page.querySelector('[data-pm-slice]')) return;
  const block = document.createElement('div');
  block.append(...page.childNodes);
  page.append(block);
}
