/*
 * Fires copy events on small documents and records what the selection holds at each call of
 * `document.execCommand`, which is replaced here.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import './draw-while-copied';

/** The cells of each copy, or its words. */
const copied: string[][] = [];

beforeEach(() => {
  copied.length = 0;
  vi.stubGlobal('navigator', { userActivation: { isActive: true } });
  document.execCommand = () => {
    const part = getSelection()!.getRangeAt(0).cloneContents();
    const cells = [...part.querySelectorAll('td')];
    copied.push((cells.length > 0 ? cells : [part]).map(({ textContent }) => textContent));
    return true;
  };
});

const press = () => document.body.dispatchEvent(new Event('copy', { bubbles: true, cancelable: true }));

const textIn = (id: string) => document.getElementById(id)!.firstChild!;

test('the same is copied again when the keys are pressed twice', () => {
  document.body.innerHTML =
    '<table><tr><td>L1</td><td id="a">1000</td></tr><tr><td>L2</td><td id="b">1001</td></tr></table>';
  // Selected backwards, from the later cell to the earlier, so the last check also shows that the
  // direction is kept.
  getSelection()!.setBaseAndExtent(textIn('b'), 2, textIn('a'), 1);
  press();
  press();
  // Both ends lie inside a number, yet the whole numbers are expected, with a blank cell for the
  // label outside the selection.
  expect(copied).toEqual(Array(2).fill([' ', '1000', 'L2', '1001']));
  expect(getSelection()).toMatchObject({ anchorNode: textIn('b'), anchorOffset: 2 });
});

test('what is copied last stays in the clipboard, also where an earlier copy still waits for what is far away', async () => {
  document.body.innerHTML = '<p id="a">First</p><p data-loading></p><p id="b">last</p>';
  const loading = document.querySelector('[data-loading]')!;
  getSelection()!.setBaseAndExtent(textIn('a'), 0, textIn('b'), 4);
  press();
  getSelection()!.setBaseAndExtent(textIn('b'), 0, textIn('b'), 4);
  press();
  loading.remove();
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  // The first selection spans the loading element and was still waiting; once that is gone, it
  // must not replace the newer copy.
  expect(copied).toEqual([['last']]);
});
