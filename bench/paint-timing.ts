import type { Locator, Page } from '@playwright/test';
import type { StoredChat } from './stored-chats';

/** Milliseconds, on the page's own clock, from pressing `target` until the newest message is painted with `words`. */
export async function pressToPaint(target: Locator, words: string): Promise<number> {
  const watch = await target.page().evaluateHandle((awaited) => {
    const { promise, resolve } = Promise.withResolvers<number>();
    function isShown(): boolean {
      const newest = [...document.querySelectorAll('[data-entry-type]')].at(-1);
      if (!newest?.textContent?.includes(awaited)) return false;
      const isInView = newest.getBoundingClientRect().top < innerHeight;
      return isInView && newest.checkVisibility({ opacityProperty: true, visibilityProperty: true });
    }
    function watchFrames(pressedAt: number): void {
      requestAnimationFrame(() => {
        // A task that a frame's callback queues runs once that frame has been painted.
        if (isShown()) setTimeout(() => resolve(performance.now() - pressedAt));
        else watchFrames(pressedAt);
      });
    }
    addEventListener('pointerdown', ({ timeStamp }) => watchFrames(timeStamp), { capture: true, once: true });
    return { elapsed: promise };
  }, words);
  await target.click();
  return watch.evaluate(({ elapsed }) => elapsed).finally(() => watch.dispose());
}

export const chatRow = (page: Page, { id }: StoredChat) =>
  page.locator(`[role=option][data-session-id="${id}"]`);

export const openChat = (page: Page, chat: StoredChat) => pressToPaint(chatRow(page, chat), chat.lastWords);

/** Types into the composer at a brisk pace, and answers the milliseconds from each key to its paint. */
export async function keysToPaint(page: Page, keys: string): Promise<number[]> {
  const composer = page.getByRole('textbox', { name: 'Message' });
  const delays = await composer.evaluateHandle((element) => {
    const pending: Promise<number>[] = [];
    const onKey = ({ timeStamp }: Event) => {
      const { promise, resolve } = Promise.withResolvers<number>();
      pending.push(promise);
      requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - timeStamp)));
    };
    element.addEventListener('keydown', onKey, true);
    return () => {
      element.removeEventListener('keydown', onKey, true);
      return Promise.all(pending);
    };
  });
  await composer.pressSequentially(keys, { delay: 45 });
  const measured = await delays.evaluate((finish) => finish());
  await composer.clear();
  return measured;
}
