import type { NotificationOptions, NotificationsFacet } from '../facets/notifications';
import type { ChromiumWindow } from './chromium-window';

/** The browser shows notifications on behalf of a page, so there are none while no window is open. */
export class PageNotifications implements NotificationsFacet {
  readonly #shown = new Map<number, NotificationOptions>();
  #lastId = 0;

  constructor(private readonly findLiveWindow: () => ChromiumWindow | undefined) {}

  isSupported(): boolean {
    return this.findLiveWindow() !== undefined;
  }

  show(options: NotificationOptions): void {
    const window = this.findLiveWindow();
    if (!window) return;
    const id = ++this.#lastId;
    this.#shown.set(id, options);
    window.post({ type: 'notify', id, title: options.title, body: options.body });
  }

  end(id: number, clicked: boolean): void {
    if (clicked) this.#shown.get(id)?.onClick?.();
    this.#shown.delete(id);
  }
}
