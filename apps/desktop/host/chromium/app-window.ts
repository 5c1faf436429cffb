/*
 * Steers one browser window with DevTools commands sent over the browser's root session, addressed
 * by window id or target id. It observes nothing itself: `Browser` creates it and emits its events
 * when the target crashes, is destroyed or asks for another page.
 */
import type { Rectangle } from '@ostral/contract/rectangle';
import { Emitter } from '../emitter';
import type { Session } from './devtools-pipe';
import type { WindowBounds, WindowState } from './protocol';

export interface AppWindowEvents {
  closed: [];
  crashed: [details: { reason: string; exitCode: number }];
  navigationRefused: [url: string];
  loadFailed: [failure: { code: number; description: string }];
}

/** A browser window without tabs that may show one page, and no other. */
export class AppWindow extends Emitter<AppWindowEvents> {
  constructor(
    private readonly root: Session,
    readonly session: Session,
    readonly targetId: string,
    private readonly windowId: number,
    readonly pageUrl: string,
  ) {
    super();
  }

  async readBounds(): Promise<WindowBounds> {
    return (await this.root.send('Browser.getWindowBounds', { windowId: this.windowId })).bounds;
  }

  setBounds({ x, y, width, height }: Partial<Rectangle>): void {
    // Leaves undefined and 0 as they are, so a partial rectangle changes only the sides it names:
    // `{ x: 10.6 }` sets `left` to 11 and leaves the rest undefined.
    const whole = (value?: number) => value && Math.round(value);
    this.#change({ left: whole(x), top: whole(y), width: whole(width), height: whole(height) });
  }

  setState(windowState: WindowState): void {
    this.#change({ windowState });
  }

  /**
   * Asks the browser for the current state each time, so tools that the user closed by hand are
   * opened again by the next call.
   */
  async toggleDevTools(): Promise<void> {
    const { targetId } = await this.root.send('Target.getDevToolsTarget', { targetId: this.targetId });
    if (targetId) await this.root.send('Target.closeTarget', { targetId });
    else await this.root.send('Target.openDevTools', { targetId: this.targetId });
  }

  /**
   * Only posts the wish. `closed` follows once the browser reports the target destroyed.
   */
  close(): void {
    this.root.post('Target.closeTarget', { targetId: this.targetId });
  }

  #change(bounds: Partial<WindowBounds>): void {
    this.root.post('Browser.setWindowBounds', { windowId: this.windowId, bounds });
  }
}
