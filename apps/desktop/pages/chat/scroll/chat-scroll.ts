import { createStore } from 'zustand';

const STICK_DISTANCE = 24;
const FOLLOW_DELAY_MS = 200;
/** Without a limit, a stream that never pauses would never be followed. */
const MAX_FOLLOW_DELAY_MS = 500;
const INSTANT_WINDOW_MS = 500;
/** Longer than the browser animates any scroll. */
const MAX_ANIMATION_MS = 1_500;
/** In heights of the view. An animation has everything drawn that it passes, so from further away only its end is shown. */
const MAX_ANIMATED_WAY = 3;

/** The rows of a transcript, and the parts of its replies. */
const PLACES = '[data-entry-type], [data-part]';
/** All with which a user can scroll. */
const TOUCHES = ['wheel', 'pointerdown', 'keydown'] as const;
const OPENED = '[aria-expanded=true]:focus, [open] > summary:focus';

const distanceFromBottom = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement) =>
  scrollHeight - scrollTop - clientHeight;
const positionOf = (viewport: HTMLElement) => ({
  top: viewport.scrollTop,
  height: viewport.scrollHeight,
  distance: distanceFromBottom(viewport),
});

/** Keeps a chat at its newest content until the user scrolls away, and again once they come back. */
export class ChatScroll {
  /** Kept outside React, so that scrolling draws nothing but the jump button. */
  readonly stickToBottom = createStore(() => true);

  #viewport: HTMLElement | null = null;
  #instantUntil = 0;
  #animatedUntil = 0;
  /** Whether the user has touched anything since the view was last to show the end. */
  #isTouched = false;
  #lastPosition = { top: 0, height: 0, distance: 0 };
  #beforeRedraw: ReturnType<typeof positionOf> | undefined;
  /** What the user is reading while the rows are drawn afresh: the place at the view's top, counted from the end. */
  #heldPlace: { index: number; top: number } | undefined;
  #follow: { timer: ReturnType<typeof setTimeout>; deadline: number } | undefined;

  /** The ref of the scrolling element, which may come and go. */
  readonly viewportRef = (viewport: HTMLElement | null) => {
    if (!viewport) return;
    this.#viewport = viewport;
    const onScroll = () => this.#handleScroll(viewport);
    const observer = new ResizeObserver(() => this.#handleResize(viewport));
    observer.observe(viewport);
    if (viewport.firstElementChild) observer.observe(viewport.firstElementChild);
    viewport.addEventListener('scroll', onScroll, { passive: true });
    const onTouch = () => {
      this.#isTouched = true;
    };
    for (const touch of TOUCHES) window.addEventListener(touch, onTouch, { capture: true, passive: true });
    this.showEnd();
    return () => {
      viewport.removeEventListener('scroll', onScroll);
      for (const touch of TOUCHES) window.removeEventListener(touch, onTouch, { capture: true });
      observer.disconnect();
      this.#cancelFollow();
      this.#viewport = null;
    };
  };

  /** For a transcript that has just been drawn: goes to its end, and stays there while its pictures load. */
  showEnd(): void {
    this.#isTouched = false;
    this.#stayAtEnd();
  }

  /** For rows that are about to give way to the same rows with older ones above. */
  readonly holdPlace = (): void => {
    const viewport = this.#viewport;
    if (!viewport || this.stickToBottom.getState()) return;
    const places = [...viewport.querySelectorAll(PLACES)];
    const viewTop = viewport.getBoundingClientRect().top;
    const index = places.findLastIndex(
      // Measuring what the browser skips would make it lay that out.
      (place) =>
        place.checkVisibility({ contentVisibilityAuto: true }) &&
        place.getBoundingClientRect().top <= viewTop,
    );
    const top = places[Math.max(0, index)]?.getBoundingClientRect().top;
    if (top !== undefined) this.#heldPlace = { index: Math.max(0, index) - places.length, top };
  };

  /** For older rows that have been drawn above. They are no news, which the view would move to slowly. */
  readonly stayInPlace = (): void => {
    const viewport = this.#viewport;
    const held = this.#heldPlace;
    this.#heldPlace = undefined;
    if (!viewport) return;
    if (this.stickToBottom.getState()) this.#stayAtEnd();
    else if (held) {
      const place = [...viewport.querySelectorAll(PLACES)].at(held.index);
      if (place) viewport.scrollTop += place.getBoundingClientRect().top - held.top;
    } else if (viewport.scrollTop === 0) {
      // The browser itself keeps every view in its place but one at the very top.
      viewport.scrollTop = distanceFromBottom(viewport) - this.#lastPosition.distance;
    }
    this.#lastPosition.top = viewport.scrollTop;
  };

  /** For items that are about to be drawn anew. */
  prepareRedraw(): void {
    this.#beforeRedraw = this.#viewport ? positionOf(this.#viewport) : undefined;
  }

  /** Items that are drawn anew can be shorter than before. The view moves up with them, which is not the user's doing. */
  keepThroughRedraw(): void {
    const viewport = this.#viewport;
    if (!viewport) return;
    if (this.#beforeRedraw) this.#noticeUser(viewport, this.#beforeRedraw);
    this.#lastPosition.top = viewport.scrollTop;
  }

  readonly scrollToBottom = (): void => {
    this.#isTouched = false;
    this.stickToBottom.setState(true);
    requestAnimationFrame(() => this.#scrollToEnd('smooth'));
  };

  readonly handleAnimatedHeightChange = (delta: number): void => {
    const viewport = this.#viewport;
    if (!viewport) return;
    this.#noticeUser(viewport);
    if (!this.stickToBottom.getState()) return;
    viewport.scrollTop += delta;
    this.#lastPosition.top = viewport.scrollTop;
  };

  #stayAtEnd(): void {
    this.stickToBottom.setState(true);
    this.#instantUntil = Date.now() + INSTANT_WINDOW_MS;
    this.#scrollToEnd('instant');
  }

  #scrollToEnd(behavior: ScrollBehavior): void {
    const viewport = this.#viewport;
    if (!viewport) return;
    const { clientHeight, scrollHeight } = viewport;
    if (behavior === 'smooth' && distanceFromBottom(viewport) > clientHeight * MAX_ANIMATED_WAY)
      viewport.scrollTop = scrollHeight - 2 * clientHeight;
    if (behavior === 'smooth') this.#animatedUntil = Date.now() + MAX_ANIMATION_MS;
    viewport.scrollTo({ top: scrollHeight, behavior });
  }

  /** What the user has just scrolled is told later, when the view may have been moved for another reason. */
  #noticeUser(viewport: HTMLElement, now?: ReturnType<typeof positionOf>): void {
    if (this.stickToBottom.getState()) this.#handleScroll(viewport, now);
  }

  /**
   * Only the user moves the view up and away from the end: a jump moves it down, and shrinking content brings it no further.
   * Rows that are drawn for the first time do both where one is shorter than estimated and another longer.
   */
  #handleScroll(viewport: HTMLElement, now = positionOf(viewport)): void {
    const before = this.#lastPosition;
    const isUser = this.#isTouched || now.height === before.height;
    this.#lastPosition = now;
    if (now.distance < STICK_DISTANCE) this.stickToBottom.setState(true);
    else if (isUser && now.top < before.top && now.distance > before.distance + 1) {
      this.stickToBottom.setState(false);
      // An animation that is under way would go on, and take the view back to the end.
      if (Date.now() < this.#animatedUntil)
        viewport.scrollTo({ top: viewport.scrollTop, behavior: 'instant' });
    }
  }

  #handleResize(viewport: HTMLElement): void {
    // A taller viewport moves the view up, and its scroll event can come after the viewport has shrunk again.
    this.#lastPosition = positionOf(viewport);
    if (this.#lastPosition.distance < STICK_DISTANCE) this.stickToBottom.setState(true);
    if (!this.stickToBottom.getState()) return;
    if (Date.now() < this.#instantUntil) this.#scrollToEnd('instant');
    else this.#followSoon();
  }

  #followSoon(): void {
    const deadline = this.#follow?.deadline ?? Date.now() + MAX_FOLLOW_DELAY_MS;
    this.#cancelFollow();
    const follow = () => {
      this.#follow = undefined;
      if (!this.#viewport) return;
      this.#noticeUser(this.#viewport);
      if (this.#wouldPassOpened(this.#viewport)) this.stickToBottom.setState(false);
      if (this.stickToBottom.getState()) this.#scrollToEnd('smooth');
    };
    this.#follow = { deadline, timer: setTimeout(follow, Math.min(FOLLOW_DELAY_MS, deadline - Date.now())) };
  }

  /** Following ends where it would take what the user has opened, and still has the focus on, out of view. */
  #wouldPassOpened(viewport: HTMLElement): boolean {
    const top = viewport.querySelector(OPENED)?.getBoundingClientRect().top;
    const viewTop = viewport.getBoundingClientRect().top;
    return top !== undefined && top >= viewTop && top - distanceFromBottom(viewport) < viewTop;
  }

  #cancelFollow(): void {
    clearTimeout(this.#follow?.timer);
    this.#follow = undefined;
  }
}
