import { createStore } from 'zustand';
import { getUserErrorMessage } from '../bridge-client/errors';
import { appToast } from '../ui/app-toast';

const SAVE_DELAY_MS = 500;
const SAVED_SHOWN_MS = 2000;

export type MemorySaveState = 'idle' | 'unsaved' | 'saving' | 'saved' | 'error';

interface StoredMemory {
  read(): Promise<string>;
  write(content: string): Promise<unknown>;
}

/** The edits of one memory on their way to being stored. Text stays here until a write of it has succeeded. */
export class MemoryDraft {
  readonly saveState = createStore<MemorySaveState>(() => 'idle');
  readonly #key: string;
  readonly #stored: StoredMemory;
  #unsaved: string | null = null;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** Requests run one at a time, so that an older write never lands after a newer one. */
  #queue: Promise<unknown> = Promise.resolve();

  constructor(key: string, stored: StoredMemory) {
    this.#key = key;
    this.#stored = stored;
  }

  /** The text to start an editor with: what could not be saved earlier, or else what is stored. */
  open(): Promise<string> {
    return this.#enqueue(async () => this.#unsaved ?? this.#stored.read());
  }

  edit(text: string): void {
    this.#unsaved = text;
    this.#enter('unsaved');
    this.#timer = setTimeout(() => this.flush(), SAVE_DELAY_MS);
  }

  /** Saves at once. A failure is shown to the user until a later save succeeds. */
  flush(): void {
    this.#enqueue(() => this.#save()).catch((error: unknown) =>
      appToast.error('Failed to save memory', {
        id: this.#key,
        description: getUserErrorMessage(error),
        duration: Number.POSITIVE_INFINITY,
        closeButton: true,
        action: {
          label: 'Retry',
          onClick: (event) => {
            event.preventDefault();
            this.flush();
          },
        },
      }),
    );
  }

  /** Makes another change to the memory once its text is saved. Rejects, without making it, when that fails. */
  afterSaving(change: () => Promise<unknown>): Promise<unknown> {
    return this.#enqueue(() => this.#save().then(change));
  }

  /** Deletes the memory and drops its unsaved text, which would otherwise bring it back. */
  discardWith(remove: () => Promise<unknown>): Promise<void> {
    return this.#enqueue(async () => {
      await remove();
      this.#settle('idle');
    });
  }

  async #save(): Promise<void> {
    const text = this.#unsaved;
    if (text === null) return;
    this.#enter('saving');
    try {
      await this.#stored.write(text);
    } catch (error) {
      this.saveState.setState('error');
      throw error;
    }
    if (this.#unsaved !== text) return;
    this.#settle('saved');
    this.#timer = setTimeout(() => this.#enter('idle'), SAVED_SHOWN_MS);
  }

  #settle(state: MemorySaveState): void {
    this.#unsaved = null;
    appToast.dismiss(this.#key);
    this.#enter(state);
  }

  #enter(state: MemorySaveState): void {
    clearTimeout(this.#timer);
    this.saveState.setState(state);
  }

  #enqueue<Result>(request: () => Promise<Result>): Promise<Result> {
    const result = this.#queue.then(request);
    this.#queue = result.catch(() => undefined);
    return result;
  }
}

const drafts = new Map<string, MemoryDraft>();

/** A draft outlives its editor, so that leaving a memory whose save has failed loses nothing. */
export function memoryDraftFor(key: string, stored: StoredMemory): MemoryDraft {
  const draft = drafts.get(key) ?? new MemoryDraft(key, stored);
  drafts.set(key, draft);
  return draft;
}
