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

/** The first words of each line, and whether the editor begins one there by itself. */
function findLines(part: Node): { words: Text; isKnown: boolean }[] {
  const lines: { words: Text; isKnown: boolean }[] = [];
  let isNew = true;
  let isKnown = true;
  function visit(node: Node): void {
    if (node instanceof Text && /\S/.test(node.data)) {
      if (isNew) lines.push({ words: node, isKnown });
      isNew = false;
      isKnown = false;
    }
    const knows = node instanceof Element && node.matches(LINES);
    const parts = knows || (node instanceof Element && isDrawnAsLine(node));
    isNew ||= parts;
    isKnown ||= knows;
    for (const child of node.childNodes) visit(child);
    isNew ||= parts;
    isKnown ||= knows;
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
      const lines = document.createElement('div');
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
    for (const part of [...element.childNodes].filter(hasWords).slice(1)) part.before(' ');
    for (const box of element.querySelectorAll(':scope > div')) {
      if (box.querySelector(LINES)) continue;
      const words = document.createElement('span');
      words.setAttribute('style', box.getAttribute('style') ?? '');
      words.append(...box.childNodes);
      box.replaceWith(words);
    }
  }
}

/** The editor knows lines by their tags, and a page draws them by its styles. */
export function drawLines(page: DocumentFragment): void {
  partWords(page);
  for (const { words, isKnown } of findLines(page))
    if (!isKnown && !words.parentElement?.closest('pre')) words.before(document.createElement('br'));
}

const HEADINGS = 'h1, h2, h3, h4, h5, h6';

/** A heading has one line. An item of a list begins with a paragraph: the editor would put an empty one above a heading. */
export function fitHeadings(page: DocumentFragment): void {
  for (const line of page.querySelectorAll(`:is(${HEADINGS}) br`)) line.replaceWith(' ');
  for (const item of page.querySelectorAll('li')) {
    const heading = findLines(item)[0]?.words.parentElement?.closest(HEADINGS);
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
