/*
 * Plays scroll events with made-up sizes to a `ChatScroll`, and checks which of them end its
 * sticking to the bottom.
 */
import { expect, test } from 'vitest';
import { ChatScroll } from './chat-scroll';

test('rows that take their height as a chat opens do not pass for the scrolling of a user', () => {
  const viewport = document.createElement('div');
  const scroll = new ChatScroll();
  /** The browser has moved the view, and laid out its content. */
  function move(scrollTop: number, scrollHeight: number): boolean {
    Object.defineProperties(
      viewport,
      Object.getOwnPropertyDescriptors({ scrollTop, scrollHeight, clientHeight: 722 }),
    );
    viewport.dispatchEvent(new Event('scroll'));
    return scroll.stickToBottom.getState();
  }
  const leave = scroll.viewportRef(viewport);
  expect(move(1468, 2190)).toBe(true);
  // The view is 8 higher and 2218 - 1460 - 722 = 36 from the end, but the height has changed and
  // nothing was touched.
  expect(move(1460, 2218)).toBe(true);
  window.dispatchEvent(new Event('wheel'));
  expect(move(1400, 2230)).toBe(false);
  scroll.showEnd();
  expect(move(1500, 2830)).toBe(true);
  // No touch is needed here: the height is the same, so moving up must be the user's doing.
  expect(move(1400, 2830)).toBe(false);
  leave?.();
});
