/*
 * Keeps the list of screens as the browser last reported it and emits `changed` when a new report
 * differs. Until `follow` gets its first answer, the list holds one assumed screen of 1440 by 900.
 * The getters read the list as it stands and ask nothing.
 */
import { isDeepStrictEqual } from 'node:util';
import type { Rectangle } from '@ostral/contract/rectangle';
import { displayMatching } from '../display-matching';
import { Emitter } from '../emitter';
import type { Display, DisplaysFacet } from '../facets/displays';
import type { Session } from './devtools-pipe';
import type { ScreenInfo } from './protocol';

const POLL_MS = 5000;
/** Assumed under a browser too old to list its screens. */
const COMMON_SCREEN: Rectangle = { x: 0, y: 0, width: 1440, height: 900 };
const ASSUMED_DISPLAY: Display = { id: 0, bounds: COMMON_SCREEN, workArea: COMMON_SCREEN };

function toDisplay(screen: ScreenInfo): Display {
  return {
    id: Number(screen.id),
    bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
    workArea: {
      x: screen.availLeft,
      y: screen.availTop,
      width: screen.availWidth,
      height: screen.availHeight,
    },
  };
}

export class BrowserDisplays extends Emitter<{ changed: [] }> implements DisplaysFacet {
  /** The primary one first. */
  #displays = [ASSUMED_DISPLAY];

  getAll = () => this.#displays;
  getPrimary = () => this.#displays[0] ?? ASSUMED_DISPLAY;
  getMatching = (rectangle: Rectangle) => displayMatching(this.#displays, rectangle) ?? ASSUMED_DISPLAY;

  /** The browser announces no changes, so it is asked again from time to time. */
  async follow(root: Session): Promise<void> {
    const answer = await root.send('Emulation.getScreenInfos').catch(() => undefined);
    // The next round is set only after an answer, so a failed one ends the polling and the last
    // list stays.
    if (!answer) return;
    // Without `unref` the timer would keep the process alive.
    setTimeout(() => this.follow(root), POLL_MS).unref();
    // The flags count as 1 and 0, and the sort is stable: false, true, false puts the second
    // screen first and keeps the other two in order.
    const displays = answer.screenInfos
      .toSorted((a, b) => Number(b.isPrimary) - Number(a.isPrimary))
      .map(toDisplay);
    // Compared by content, since each answer builds new objects. An empty answer is ignored, so
    // the list keeps a first entry.
    if (displays.length === 0 || isDeepStrictEqual(displays, this.#displays)) return;
    this.#displays = displays;
    this.emit('changed');
  }
}
