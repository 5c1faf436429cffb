import type { HostWindow } from './facets/windows';

/** The application's windows by page id. A window leaves the list before anyone else learns that it closed. */
export class WindowList<Window extends HostWindow> {
  readonly #windows = new Map<number, Window>();
  #lastId = 0;

  constructor(private readonly onAllClosed?: () => void) {}

  readonly lookups = {
    getAll: () => this.getAll(),
    get: (id: number) => this.#windows.get(id),
    getFocused: () => this.getAll().find((window) => window.isFocused()),
  };

  nextId(): number {
    return ++this.#lastId;
  }

  getAll(): Window[] {
    return [...this.#windows.values()];
  }

  add<Added extends Window>(window: Added): Added {
    this.#windows.set(window.id, window);
    window.on('closed', () => {
      this.#windows.delete(window.id);
      // After the other listeners, one of which may open the next window.
      queueMicrotask(() => {
        if (this.#windows.size === 0) this.onAllClosed?.();
      });
    });
    return window;
  }
}
