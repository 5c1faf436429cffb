/** In pixels. Text is drawn before it scrolls into view. */
const MARGIN = 800;
/** In characters, when find in page wants texts that are far away. */
const DRAWN_PER_FRAME = 3000;

/** The boxes of texts that are not drawn yet, in which each stands as it was written, and how to draw it. */
const waiting = new Map<Element, () => void>();

let observer: IntersectionObserver | undefined;

function draw(box: Element): void {
  const run = waiting.get(box);
  waiting.delete(box);
  observer?.unobserve(box);
  run?.();
}

/** Answers how to give up. */
export function drawWhenNear(box: Element, run: () => void): () => void {
  observer ??= new IntersectionObserver(
    (entries) => {
      for (const { isIntersecting, target } of entries) if (isIntersecting) draw(target);
    },
    // The root margin alone does not reach into a scrolling pane, such as the transcript's.
    { rootMargin: `${MARGIN}px`, scrollMargin: `${MARGIN}px` },
  );
  waiting.set(box, run);
  observer.observe(box);
  return () => {
    waiting.delete(box);
    observer?.unobserve(box);
  };
}

/** For a layout effect: what is in view is drawn before anybody sees it as it was written. */
export function drawTextsInView(): void {
  const inView = [...waiting.keys()].filter((box) => {
    // Measuring what the browser skips would make it lay that out.
    if (box.checkVisibility?.({ contentVisibilityAuto: true }) === false) return false;
    const { top, bottom } = box.getBoundingClientRect();
    return bottom >= 0 && top <= window.innerHeight;
  });
  for (const box of inView) draw(box);
}

/** The parser drops a backslash, and makes a character of a name like "&amp;". */
function mayShow(written: string, words: string): boolean {
  return written.includes('&') || written.replaceAll('\\', '').toLowerCase().includes(words);
}

/** Draws every text that holds the words, a few in each frame. */
export function drawTextsWith(words: string, onDone: () => void): () => void {
  const wanted = [...waiting.keys()].filter((box) => mayShow(box.textContent ?? '', words.toLowerCase()));
  let frame = 0;
  function drawSome(): void {
    for (let length = 0; length < DRAWN_PER_FRAME && wanted.length > 0; ) {
      const box = wanted.shift();
      length += box?.textContent?.length ?? 0;
      if (box) draw(box);
    }
    frame = requestAnimationFrame(wanted.length > 0 ? drawSome : onDone);
  }
  drawSome();
  return () => cancelAnimationFrame(frame);
}
