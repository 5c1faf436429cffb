/** Those that the editor takes for lines of their own. */
const LINES =
  'address, article, aside, blockquote, br, dd, div, dl, fieldset, figcaption, figure, footer, form, h1, h2, h3, h4, h5, h6, header, hgroup, hr, li, ol, p, pre, section, table, td, th, tr, ul';
const OTHER_LINES = 'center, details, dt, legend, main, nav, summary';
const LINE_DISPLAY = /^(?:-webkit-box|block|flex|flow-root|grid|list-item|table)/;

const styleOf = (element: Element | null) =>
  element?.hasAttribute('style') ? (element as HTMLElement).style : undefined;

export function isRow(element: Element | null): boolean {
  const style = styleOf(element);
  return !!style?.display.endsWith('flex') && !style.flexDirection.startsWith('column');
}

/** By its style, or a tag that the editor does not know. */
function isDrawnAsLine(element: Element): boolean {
  const { parentElement: parent } = element;
  if (isRow(parent)) return false;
  const isBox = /(?:flex|grid)$/.test(styleOf(parent)?.display ?? '');
  return isBox || element.matches(OTHER_LINES) || LINE_DISPLAY.test(styleOf(element)?.display ?? '');
}

export const isLine = (element: Element) => element.matches(LINES) || isDrawnAsLine(element);

/** What parts a line from the one above, the weakest first. The editor knows how an item or a heading begins. */
const [NOTHING, BREAK, ROOM, STRUCTURE] = [0, 1, 2, 3];

const isPlainLine = (element: Element) => element.matches('div, p') && !isRow(element.parentElement);

const isLarge = (size?: string) => Number.parseFloat(size ?? '') > 0;

/** What parts the element from the lines above and below it. LibreOffice names the lower margin of a paragraph alone. */
function partingsOf(element: Element): [number, number] | undefined {
  if (!isLine(element)) return undefined;
  if (element.matches(LINES) && !isPlainLine(element)) return [STRUCTURE, STRUCTURE];
  const style = styleOf(element);
  const usual = element.localName === 'p' ? '1em' : '';
  const gap = element.previousElementSibling ? styleOf(element.parentElement)?.rowGap : '';
  const above = [style?.marginTop || style?.marginBottom || usual, style?.paddingTop, gap];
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

/** From within one box, the browser copies what stands side by side without its styles. Its plain text has each on a line. */
export function restoreBoxes(page: DocumentFragment, text: string): void {
  const lines = text.replace(/\s*\n\s*/g, '\n');
  for (const box of page.children) {
    const [last] = /\S+$/.exec(box.previousSibling?.textContent?.slice(-50) ?? '') ?? [];
    const [first] = /^\S+/.exec(box.textContent.slice(0, 50)) ?? [];
    if (last && first && !isLine(box) && lines.includes(`${last}\n${first}`))
      (box as HTMLElement).style.display = 'block';
  }
}

const hasWords = (part: Node) => /\S/.test(part.textContent ?? '');

/** Mails and old pages are laid out in tables. What these only frame goes into the text as it is. */
export function openFrames(page: DocumentFragment): void {
  const framed = new Set(page.querySelectorAll('table table'));
  for (const table of page.querySelectorAll('table')) {
    const rows = [...table.querySelectorAll('tr')].filter((row) => row.closest('table') === table);
    const hasLines = rows.some((row) => [...row.children].some((cell) => findLines(cell).length > 1));
    const isColumn = rows.every((row) => [...row.children].filter(hasWords).length < 2);
    const isFrame = framed.has(table) ? isColumn || (hasLines && rows.length === 1) : isColumn && hasLines;
    const frames = (row: Element) => isFrame || row.querySelector('table') !== null;
    if (!rows.some(frames)) continue;

    function open(part: Element): void {
      const lines = document.createElement('section');
      lines.append(...part.childNodes);
      table.before(lines);
    }
    if (table.caption) open(table.caption);
    /** The rows between those that frame others. */
    let rest: Element | undefined;
    for (const row of rows) {
      if (frames(row)) {
        rest = undefined;
        for (const cell of row.children) open(cell);
      } else {
        rest ??= table.parentNode?.insertBefore(document.createElement('table'), table);
        rest?.append(row);
      }
    }
    table.remove();
  }
}

/** What stands side by side has room between it, and no blank. */
function partWords(page: DocumentFragment): void {
  for (const element of [...page.querySelectorAll<HTMLElement>('[style]')].reverse()) {
    if (element.style.float === 'right') element.before(' ');
    if (!isRow(element)) continue;
    for (const box of element.querySelectorAll(':scope > div')) {
      if (box.querySelector(LINES)) continue;
      const words = document.createElement('span');
      words.setAttribute('style', box.getAttribute('style') ?? '');
      words.append(...box.childNodes);
      box.replaceWith(words);
    }
    for (const part of [...element.childNodes].filter(hasWords).slice(1))
      if (part.nodeName !== 'DIV') part.before(' ');
  }
}

/** A line without room above it is one of the paragraph there, whatever its tag: so mails and notes write their lines. */
export function drawLines(page: DocumentFragment): void {
  partWords(page);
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
