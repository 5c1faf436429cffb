import { SAFE_HTML_SCHEMA } from './safe-html';

/** In characters. The last part is parsed anew with every step of a text that streams. */
const PART_LENGTH = 500;

const SINGLE_TAGS = new Set(['br', 'hr', 'img', 'input']);
const SPANNING_TAGS = (SAFE_HTML_SCHEMA.tagNames ?? []).filter((name) => !SINGLE_TAGS.has(name));
/** HTML that may go on over blank lines. */
const SPANNING_HTML = new RegExp(`<(?:[!?]|(?:${SPANNING_TAGS.join('|')}|script|style|textarea)\\b)`, 'i');

/** The definition of a link's address or of a footnote, which any other part may name. */
const DEFINITION = /^[ >]*\[[^\]\n]+\]:/m;
const FENCE = /^( {0,3})(`{3,}|~{3,}|\$\$)(.*)$/;
const LIST_ITEM = /^ {0,3}(?:[-*+]|\d{1,9}[.)])(?: {1,4}(?! )|\s|$)/;

/**
 * Cuts a text between blocks that mean the same when each part is parsed by itself. Where that is not certain it does
 * not cut. A text that grows keeps its earlier parts.
 */
export function splitMarkdown(text: string): string[] {
  if (text.length < PART_LENGTH || DEFINITION.test(text)) return [text];
  const parts: string[] = [];
  let partStart = 0;
  let lineStart = 0;
  let isAfterBlank = false;
  /** How far an item's text is indented, in a list that is still open. */
  let itemIndent = 0;
  let openFence: string | undefined;

  for (const line of text.split('\n')) {
    const isBlank = line.trim() === '';
    const item = LIST_ITEM.exec(line);
    if (isAfterBlank && !isBlank && !openFence && !/^\s/.test(line) && !(item && itemIndent)) {
      itemIndent = 0;
      if (lineStart - partStart >= PART_LENGTH) {
        parts.push(text.slice(partStart, lineStart));
        partStart = lineStart;
      }
    }
    const [, indent = '', fence = '', rest = ''] = FENCE.exec(line) ?? [];
    if (openFence) {
      if (fence.startsWith(openFence) && rest.trim() === '') openFence = undefined;
    } else if (fence && (indent.length < itemIndent || itemIndent === 0)) {
      // An item's own fence ends with the item at the latest.
      if (fence.startsWith('~') || !rest.includes(fence.slice(0, 1))) openFence = fence;
    } else if (item) itemIndent = item[0].length;
    if (!openFence && SPANNING_HTML.test(line.replace(/`[^`]*`/g, ''))) break;
    isAfterBlank = isBlank;
    lineStart += line.length + 1;
  }
  return [...parts, text.slice(partStart)];
}
