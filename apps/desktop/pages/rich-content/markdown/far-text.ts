import { typedPattern } from '@ostral/core/text/typed-pattern';
import { flushSync } from 'react-dom';
import { isMarked } from '../is-marked';

/** In pixels. Text is drawn before it scrolls into view. */
const MARGIN = 800;
/** In characters, when find in page wants texts that are far away. */
const DRAWN_PER_FRAME = 3000;

interface FarText {
  /** As it was written. */
  text: string;
  draw: () => void;
}

/** The texts that are not drawn yet, by the boxes in which their words stand. */
const waiting = new Map<Element, FarText>();

let observer: IntersectionObserver | undefined;

function draw(box: Element): void {
  const farText = waiting.get(box);
  waiting.delete(box);
  observer?.unobserve(box);
  farText?.draw();
}

/** Answers how to give up. */
export function drawWhenNear(box: Element, farText: FarText): () => void {
  observer ??= new IntersectionObserver(
    (entries) => {
      for (const { isIntersecting, target } of entries) if (isIntersecting) draw(target);
    },
    // The root margin alone does not reach into a scrolling pane, such as the transcript's.
    { rootMargin: `${MARGIN}px`, scrollMargin: `${MARGIN}px` },
  );
  waiting.set(box, farText);
  observer.observe(box);
  return () => {
    waiting.delete(box);
    observer?.unobserve(box);
  };
}

/** For a layout effect: what is in view is drawn before anybody sees its bare words. */
export function drawTextsInView(): void {
  const inView = [...waiting.keys()].filter((box) => {
    // Measuring what the browser skips would make it lay that out.
    if (box.checkVisibility?.({ contentVisibilityAuto: true }) === false) return false;
    const { top, bottom } = box.getBoundingClientRect();
    return bottom >= 0 && top <= window.innerHeight;
  });
  for (const box of inView) draw(box);
}

/** What is written between two letters that are shown side by side, as where a bold word or a link ends. */
const MARKS = String.raw`[\\*_~$^{}\x60[\]]|\]\([^)\n]{0,500}\)|\]\[[^\]\n]{0,99}\]|<[^<>\n]{1,99}>`;

/** Finds the words in a text as it was written. */
function writtenPattern(words: string): RegExp {
  const written = words.split(/\s+/).map((word) => typedPattern(word, `(?:${MARKS}){0,9}`));
  return new RegExp(written.join(`(?:[\\s>]|${MARKS}){1,20}`), 'i');
}

/** The parser makes a character of a name like "&amp;", and a table shows "$12,500" for 12500. */
const SHOWN_OTHERWISE = /&|^```(?:datatable|spreadsheet|chart)$/m;

/** Draws every text that holds the words, a few in each frame. */
export function drawTextsWith(words: string, onDone: () => void): () => void {
  const pattern = writtenPattern(words);
  const wanted = [...waiting].filter(([, { text }]) => SHOWN_OTHERWISE.test(text) || pattern.test(text));
  let frame = 0;
  function drawSome(): void {
    for (let length = 0; length < DRAWN_PER_FRAME && wanted.length > 0; ) {
      const [box, farText] = wanted.shift() ?? [];
      length += farText?.text.length ?? 0;
      if (box) draw(box);
    }
    frame = requestAnimationFrame(wanted.length > 0 ? drawSome : onDone);
  }
  drawSome();
  return () => cancelAnimationFrame(frame);
}

/** Those of which the range holds a part, in their order. */
export const listFarTexts = (range: Range): string[] =>
  [...document.querySelectorAll('[data-plain-words]')]
    .filter((box) => range.intersectsNode(box))
    .map((box) => waiting.get(box)?.text ?? box.textContent);

/** A table whose rows are in a file. */
const TABLE_FROM_FILE = /^```(?:datatable|spreadsheet)\n[^`]*"src"/m;

/** These have to be read before they can be copied. */
function drawMarkedFiles(): void {
  const marked = [...waiting].filter(([box, { text }]) => TABLE_FROM_FILE.test(text) && isMarked(box));
  flushSync(() => {
    for (const [box] of marked) draw(box);
  });
}

document.addEventListener('copy', drawMarkedFiles, { capture: true });
