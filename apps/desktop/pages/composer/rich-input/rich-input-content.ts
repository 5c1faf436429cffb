/*
 * Turns a plain text and its badge ranges into the DOM of an editable field, and that DOM back
 * into the text. Drawing puts chips and line breaks between text nodes; one walk over the nodes
 * does all the reading back. Selection, caret and edits go through the same walk, so their offsets
 * count the same text, in which a chip is as long as its raw text. The DOM itself holds the state,
 * since the platform changes it between calls.
 */
import type { ContentBadge } from '@ostral/core/transcript/content-badge';

const ZERO_WIDTH_SPACE = '\u200b';
const BADGE_GLYPHS: Partial<Record<ContentBadge['type'], string>> = {
  skill: '*',
  command: '/',
  context: 'C',
};

/**
 * Zero-width spaces take up places in a node but count for nothing in any offset.
 */
const visible = (text: string | null) => (text ?? '').replaceAll(ZERO_WIDTH_SPACE, '');

function isBadge(node: Node | null): node is HTMLElement & { dataset: { mention: 'true' } } {
  return node instanceof HTMLElement && node.dataset.mention === 'true';
}

function isFollowedByBadge(node: Node): boolean {
  // Text nodes that are empty or hold only zero-width spaces do not separate the two.
  let next = node.nextSibling;
  while (next instanceof Text && visible(next.data) === '') next = next.nextSibling;
  return isBadge(next);
}

/** Visits what stands for text, in order, until `visit` answers true. */
function walkText(root: Node, visit: (node: Node, text: string) => boolean): void {
  // True at first, so that a leading DIV adds no line break.
  let isAtLineStart = true;
  const emit = (node: Node, text: string) => {
    if (text) isAtLineStart = text.endsWith('\n');
    return visit(node, text);
  };
  const walk = (node: Node): boolean => {
    if (node instanceof Text) return emit(node, visible(node.data));
    // The walk does not enter a chip, so its glyph and label never get into the text.
    if (isBadge(node)) return emit(node, node.dataset.mentionText ?? '');
    if (node.nodeName === 'BR') return emit(node, '\n');
    // A DIV that opens in the middle of a line stands for a break in front of it: "a" and then a
    // DIV with "b" reads "a\nb". After a BR it adds none.
    const startsLine =
      node.nodeName === 'DIV' && !isAtLineStart && !(node.parentNode === root && isFollowedByBadge(node));
    return (startsLine && emit(node, '\n')) || [...node.childNodes].some(walk);
  };
  [...root.childNodes].some(walk);
}

function readAll(root: Node): string {
  let result = '';
  walkText(root, (_node, text) => {
    result += text;
    return false;
  });
  return result;
}

/** The last line break of an editable region only holds an empty line open, so it is not text. */
export function readRichInputText(root: HTMLElement): string {
  return readAll(root).replace(/\n$/, '');
}

/** The selection's range, when it starts in the field. */
export function selectedRangeIn(root: HTMLElement): Range | undefined {
  const selection = document.getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  return range && root.contains(range.startContainer) ? range : undefined;
}

export function readSelectedText(root: HTMLElement): string {
  const range = selectedRangeIn(root);
  return range ? readAll(range.cloneContents()) : '';
}

export function readRichInputCursor(root: HTMLElement, fallback: number): number {
  const range = selectedRangeIn(root);
  // Covers a missing selection and one that starts outside the field.
  if (!range) return fallback;
  const before = new Range();
  before.setStart(root, 0);
  before.setEnd(range.startContainer, range.startOffset);
  // The length of all that reads in front of the caret. No final break is dropped here, so a caret
  // after "a" and a BR is at 2.
  return readAll(before.cloneContents()).length;
}

function offsetInNode({ data }: Text, visibleOffset: number): number {
  let index = 0;
  // Turns a count of visible characters into an index in the raw data. With a zero-width space in
  // front of "ab", offset 1 gives index 2.
  for (let counted = 0; counted < visibleOffset; index++) if (data[index] !== ZERO_WIDTH_SPACE) counted++;
  while (data[index] === ZERO_WIDTH_SPACE) index++;
  return index;
}

/** An offset inside a badge's text lands after the badge. */
export function setRichInputCaret(root: HTMLElement, offset: number): void {
  const range = new Range();
  // Stays at the end of the field if the offset is beyond the text.
  range.setStart(root, root.childNodes.length);
  let passed = 0;
  walkText(root, (node, text) => {
    // An offset on the border of two nodes belongs to the earlier one. In "a\nb", offset 1 is the
    // end of "a" and offset 2 is behind the BR.
    if (passed + text.length < offset) {
      passed += text.length;
      return false;
    }
    if (node instanceof Text) range.setStart(node, offsetInNode(node, offset - passed));
    else if (node.nodeName === 'DIV') range.setStart(node, 0);
    else if (node.nodeName === 'BR' && passed === offset) range.setStartBefore(node);
    else range.setStartAfter(node);
    return true;
  });
  document.getSelection()?.collapse(range.startContainer, range.startOffset);
}

/** Makes one text of another by an edit that the user can undo. Answers whether the field now reads so. */
export function editRichInputText(root: HTMLElement, before: string, after: string): boolean {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start++;
  // The common end may not reach into the common start. From "aa" to "aaa", start is 2 and kept
  // stays 0, so one "a" is inserted.
  let kept = 0;
  while (kept < shorter - start && before.at(-1 - kept) === after.at(-1 - kept)) kept++;

  const selection = document.getSelection();
  // The caret is put at the end of the change only to learn its node and offset; the selection
  // then runs from the start to there. From "Call." to "Call me.", start is 4, kept is 1 and " me"
  // goes in at 4.
  setRichInputCaret(root, before.length - kept);
  const { focusNode, focusOffset } = selection ?? {};
  setRichInputCaret(root, start);
  if (focusNode) selection?.extend(focusNode, focusOffset);
  const replacement = after.slice(start, after.length - kept);
  // The two texts must differ: with nothing selected, deleting would take the character in front
  // of the caret.
  document.execCommand(replacement ? 'insertText' : 'delete', false, replacement);
  // The platform may refuse the command or change something else, so the result is read again. On
  // false the caller draws the content anew.
  return readRichInputText(root) === after;
}

/** The badges that still cover their text, in order and without overlaps. */
export function selectRenderableBadges(text: string, badges: readonly ContentBadge[]): ContentBadge[] {
  const kept: ContentBadge[] = [];
  for (const badge of badges.toSorted((a, b) => a.start - b.start)) {
    const { start, end, rawText } = badge;
    // Of two that overlap, the one that starts first stays: after 0 to 4, a badge from 2 to 6 is
    // dropped, one from 4 is not. A badge whose range no longer holds its raw text is dropped too.
    if (start >= (kept.at(-1)?.end ?? 0) && end > start && text.slice(start, end) === rawText)
      kept.push(badge);
  }
  return kept;
}

function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]>,
) {
  return Object.assign(document.createElement(tag), properties);
}

function createMentionBadgeElement(badge: ContentBadge): HTMLElement {
  const chip = element('span', {
    className: 'mention-badge',
    contentEditable: 'false',
    ariaLabel: badge.label,
  });
  // The walk reads mentionText back, so a shortened label does not change the text.
  Object.assign(chip.dataset, {
    mention: 'true',
    mentionText: badge.rawText,
    mentionStart: badge.start,
    mentionEnd: badge.end,
  });
  chip.append(
    badge.iconDataUrl
      ? element('img', { className: 'size-3 rounded-xs', src: badge.iconDataUrl, alt: '' })
      : element('span', {
          className: 'flex size-3 items-center justify-center text-muted-foreground',
          textContent: BADGE_GLYPHS[badge.type] ?? '@',
        }),
    element('span', { className: 'max-w-50 truncate', textContent: badge.collapsedLabel ?? badge.label }),
  );
  return chip;
}

function toLines(text: string): (Node | string)[] {
  // The group in the pattern keeps the breaks among the pieces, so "a\n\nb" gives "a", two BRs and
  // "b".
  return text
    .split(/(\n)/)
    .filter(Boolean)
    .map((piece) => (piece === '\n' ? document.createElement('br') : piece));
}

export function renderRichInputContent(
  root: HTMLElement,
  text: string,
  badges: readonly ContentBadge[],
): void {
  const nodes: (Node | string)[] = [];
  let position = 0;
  for (const badge of selectRenderableBadges(text, badges)) {
    nodes.push(...toLines(text.slice(position, badge.start)), createMentionBadgeElement(badge));
    position = badge.end;
  }
  nodes.push(...toLines(text.slice(position)));
  // Reading drops one final break, so one more is drawn: "a\n" becomes "a" and two BRs, and reads
  // "a\n" again.
  if (text === '' || text.endsWith('\n')) nodes.push(document.createElement('br'));
  // This also removes the nodes that held the caret, which the caller must set again.
  root.replaceChildren(...nodes);
}
