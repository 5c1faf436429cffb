import type { Rectangle } from '@ostral/contract/rectangle';
import type { Subscribable } from '../emitter';

export interface Display {
  id: number;
  bounds: Rectangle;
  /** The bounds without menu bar, dock and taskbar. */
  workArea: Rectangle;
}

/** `changed`: a display was added, removed or altered. */
export interface DisplaysFacet extends Subscribable<{ changed: [] }> {
  getAll(): Display[];
  getPrimary(): Display;
  /** The display that holds most of the rectangle. */
  getMatching(rectangle: Rectangle): Display;
}

export interface AppearanceFacet extends Subscribable<{ changed: [dark: boolean] }> {
  isDark(): boolean;
}
