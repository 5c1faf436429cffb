import { EQUATION_FORMS, writeEquation } from '@ostral/core/text/equation-text';
import { formatCount } from '@ostral/core/text/format-count';
import { drawFigures } from '@ostral/core/text/raised-figures';
import { tickOf, withSigns } from '@ostral/core/text/symbol-fonts';
import { isUnderlinedGap } from '@ostral/core/text/underlined-gap';
import { Extension } from '@tiptap/core';
import { Plugin } from '@tiptap/pm/state';
import { readRules } from './read-rules';
import { drawLines, dropUnseen, fitHeadings, wrapLooseWords } from './shown-lines';

function parse(html: string): HTMLTemplateElement {
  const template = document.createElement('template');
  template.innerHTML = html;
  return template;
}

function findNodes<T extends Node>(page: Node, kind: number): T[] {
  const walker = document.createTreeWalker(page, kind);
  const nodes: T[] = [];
  while (walker.nextNode()) nodes.push(walker.currentNode as T);
  return nodes;
}

/** Word also copies the comments on a text, and their signs in it. */
function dropComments(page: DocumentFragment): void {
  const comments =
    '.msocomanchor, [style*="mso-special-character:comment"], [style*="mso-element:comment-list"]';
  for (const comment of page.querySelectorAll(comments)) comment.remove();
}

/** HTML tells no capitals in names. */
const EQUATION_PARTS = new Map(
  Object.entries(EQUATION_FORMS).map(([name, write]) => [name.toUpperCase(), write]),
);

function readEquation(part: Node): string {
  if (!(part instanceof Element)) return part.textContent ?? '';
  const write = EQUATION_PARTS.get(part.tagName);
  if (!write) return [...part.childNodes].map(readEquation).join('');
  const named = (name: string) => [...part.children].filter(({ tagName }) => tagName === name.toUpperCase());
  const settings = named(`${part.tagName}Pr`)[0];
  return write(
    (name) => named(name).map(readEquation).join(', '),
    (name) => settings?.getElementsByTagName(name)[0]?.getAttribute('m:val') ?? undefined,
  );
}

/** Word has its equations in what others take for a comment, and a picture of each beside it. */
function writeEquations(page: DocumentFragment): void {
  for (const comment of findNodes<Comment>(page, NodeFilter.SHOW_COMMENT)) {
    const [, markup] = /^\[if gte msEquation[^>]*>(.*)<!\[endif\]$/s.exec(comment.data) ?? [];
    if (!markup) continue;
    const equation = parse(markup.replace(/<([\w:]+)([^<>]*)\/>/g, '<$1$2></$1>'));
    comment.replaceWith(writeEquation([...equation.content.childNodes].map(readEquation).join('')));
  }
}

function fontOf(element: HTMLElement | null): string {
  if (!element) return '';
  const [font] = (element.style.fontFamily || element.getAttribute('face') || '').split(',');
  return font?.replace(/["']/g, '') || fontOf(element.parentElement);
}

function writeSigns(page: DocumentFragment): void {
  for (const text of findNodes<Text>(page, NodeFilter.SHOW_TEXT))
    text.data = withSigns(text.data, fontOf(text.parentElement));
}

/** Markdown has no raised letters, and "10³" would become 103. */
function raiseFigures(page: DocumentFragment): void {
  for (const element of page.querySelectorAll<HTMLElement>('sup, sub, span[style*="vertical-align"]')) {
    // Many pages raise these by other means, and align them with the line.
    const place =
      element.localName === 'span' ? element.style.verticalAlign.replace('super', 'sup') : element.localName;
    if (!drawFigures(element.textContent, place)) continue;
    for (const text of findNodes<Text>(element, NodeFilter.SHOW_TEXT))
      text.data = drawFigures(text.data, place) ?? text.data;
  }
}

/** Many pages draw their emojis. Any other picture is left out, whatever it is described as. */
function readPictures(page: DocumentFragment): void {
  for (const picture of page.querySelectorAll('img'))
    if (!/[\p{L}\p{N}]/u.test(picture.alt)) picture.replaceWith(picture.alt);
}

const LETTERED: Record<string, string> = {
  a: 'lower-alpha',
  A: 'upper-alpha',
  i: 'lower-roman',
  I: 'upper-roman',
};

/** Markdown numbers its lists with figures only, and a reader would look for point "b" in vain. */
function writeLetters(page: DocumentFragment): void {
  // Word puts a list that belongs to an item behind it.
  for (const list of page.querySelectorAll(':is(ol, ul) > :is(ol, ul)'))
    list.previousElementSibling?.append(list);
  for (const list of page.querySelectorAll('ol')) {
    const style = [list, list.querySelector('li')].map((each) => each?.style.listStyleType).find(Boolean);
    const [, size, kind] =
      /^(lower|upper)-(alpha|latin|roman)$/.exec(style ?? LETTERED[list.type] ?? '') ?? [];
    if (!kind) continue;
    const format = size + (kind === 'roman' ? 'Roman' : 'Letter');
    const lines = [...list.children].map((item, index) => {
      const line = document.createElement('div');
      line.append(...item.childNodes);
      const words = findNodes<Text>(line, NodeFilter.SHOW_TEXT).find(({ data }) => data.trim());
      (words?.parentElement?.closest('p') ?? line).prepend(`${formatCount(list.start + index, format)}. `);
      return line;
    });
    list.replaceWith(...lines);
  }
}

/** Word draws some with letters. */
const BULLET = /^(?:[oŸ]|[^\p{L}\p{N}+]*)$/u;

/**
 * Word writes the items of a list as paragraphs that begin with their bullet or number. Where Markdown has no such list, as
 * for "a)" and "1.2", or would count on from the one above, these stay words.
 */
function buildLists(page: DocumentFragment): void {
  /** Those that can go on, the outermost first. */
  let open: { list: HTMLElement; level: number; next: number }[] = [];
  for (const mark of page.querySelectorAll('[style*="mso-list:Ignore"]')) {
    const paragraph = mark.closest('p, h1, h2, h3, h4, h5, h6');
    if (!paragraph) continue;
    const sign = mark.textContent.trim();
    mark.remove();
    if (paragraph.localName !== 'p' || paragraph.closest('td, th')) {
      paragraph.prepend(`${sign} `);
      continue;
    }

    const level = Number(/\blevel(\d)/.exec(paragraph.getAttribute('style') ?? '')?.[1] ?? 1);
    if (paragraph.previousElementSibling !== open[0]?.list) open = [];
    open = open.filter((each) => each.level <= level);
    const kind = BULLET.test(sign) ? 'ul' : 'ol';
    const number = Number(/^(\d+)[.)]$/.exec(sign)?.[1]);
    const last = open.at(-1)?.level === level ? open.pop() : undefined;
    const above = open.at(-1)?.list.lastElementChild;
    const same = last?.list.localName === kind ? last : undefined;
    const isItem = kind === 'ul' || (same ? same.next === number : number >= 0);
    const words = isItem ? tickOf(sign) : sign;
    if (words) paragraph.prepend(`${words} `);
    if (!isItem) {
      above?.append(paragraph);
      continue;
    }
    const list = same?.list ?? document.createElement(kind);
    if (!same) {
      if (kind === 'ol') list.setAttribute('start', `${number}`);
      if (above) above.append(list);
      else paragraph.before(list);
    }
    const item = document.createElement('li');
    item.append(paragraph);
    list.append(item);
    open.push({ list, level, next: number + 1 });
  }
}

/** As of Word's footnotes and cross-references. They lead nowhere outside the document that they come from. */
function dropPlaces(page: DocumentFragment): void {
  for (const link of page.querySelectorAll('a[href^="#"]')) link.removeAttribute('href');
}

function drawGaps(page: DocumentFragment): void {
  for (const element of page.querySelectorAll('u, [style*="underline"]:not([style*="underline:none"])'))
    if (isUnderlinedGap(element.textContent) && !element.querySelector('img')) element.textContent = '____';
}

const STEPS: ((page: DocumentFragment) => void)[] = [
  readRules,
  dropUnseen,
  dropComments,
  dropPlaces,
  drawGaps,
  writeEquations,
  readPictures,
  writeSigns,
  raiseFigures,
  writeLetters,
  buildLists,
  drawLines,
  fitHeadings,
  wrapLooseWords,
];

/** What other programs, Word above all, write in ways of their own, as the editor reads it. */
function inPlainHtml(html: string): string {
  const page = parse(html);
  for (const step of STEPS) step(page.content);
  return page.innerHTML;
}

export const PlainHtml = Extension.create({
  name: 'plainHtml',
  addProseMirrorPlugins: () => [new Plugin({ props: { transformPastedHTML: inPlainHtml } })],
});
