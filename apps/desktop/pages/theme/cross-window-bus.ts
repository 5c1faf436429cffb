import { ipcClient } from '../bridge-client/ipc-client';

type Topic = 'theme-preferences' | 'app-theme';

/** Tells a page that another window, or an edit of the theme file, has changed the theme. */
class CrossWindowBus {
  readonly #topics = new EventTarget();

  /** Called once by the page entry. */
  init(): () => void {
    return ipcClient.onResourceInvalidated((resource) => {
      if (resource !== 'theme') return;
      this.#topics.dispatchEvent(new Event('theme-preferences' satisfies Topic));
      this.#topics.dispatchEvent(new Event('app-theme' satisfies Topic));
    });
  }

  subscribe(topic: Topic, callback: () => void): () => void {
    this.#topics.addEventListener(topic, callback);
    return () => this.#topics.removeEventListener(topic, callback);
  }
}

export const crossWindowBus = new CrossWindowBus();
