import type { Unsubscribe } from '@ostral/contract/bridge/transport';
import type { HostWindow, OverlayOptions } from './windows';

export interface FloatingWindow extends HostWindow {
  hide(): void;
  isVisible(): boolean;
  getOpacity(): number;
  setOpacity(opacity: number): void;
  /** While on, clicks reach whatever lies below, and the page still sees the pointer move. */
  setClickThrough(clickThrough: boolean): void;
  setLevel(level: 'floating' | 'pop-up-menu' | 'screen-saver'): void;
}

export interface ActivatedApplication {
  bundleId: string | undefined;
  processId: number | undefined;
}

export interface FloatingWindowsFacet {
  /** A hidden, transparent panel that shows on every Space and never in Mission Control. */
  create(options: OverlayOptions): FloatingWindow;
  getCursorPosition(): { x: number; y: number };
  onApplicationActivated(listener: (application: ActivatedApplication) => void): Unsubscribe;
}
