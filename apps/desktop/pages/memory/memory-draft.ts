import { createStore } from 'zustand';
import { getUserErrorMessage } from '../bridge-client/errors';
import { appToast, UNTIL_CLOSED } from '../ui/app-toast';

const SAVE_DELAY_MS = 500;
const SAVED_SHOWN_MS = 2000;

export type MemorySaveState = 'idle' | 'unsaved' | 'saving' | 'saved' | 'error';

/** The agent, a colleague or another program has changed the stored text since it was read here. */
export class MemoryConflict extends Error {
  constructor() {
    super('It was changed elsewhere while you were typing.');
  }
}

interface StoredMemory {
  read(): Promise<string>;
  /** Answers how the text now reads. Rejects with a `MemoryConflict`, unless the stored text is still `previous`. */
  write(content: string, previous?: string): Promise<string>;
}

/** The edits of one memory on their way to being stored. Text stays here until a write of it has succeeded. */
export class MemoryDraft {
  readonly saveState = createStore<MemorySaveState>(() => 'idle');
  /** The text to start an editor with. It is replaced when that editor has become outdated. */
  readonly opened = createStore<{ text?: string; version: number }>(() => ({ version: 0 }));
  /** Of a new memory, until its text has the focus: what the user has typed on since they named it. */
  typedOn?: () => string;
  readonly #key: string;
  readonly #stored: StoredMemory;
  /** The stored text as last seen. */
  #known: string | undefined;
  #unsaved: string | null = null;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** Requests run one at a time, so that an older write never lands after a newer one. */
  #queue: Promise<unknown> = Promise.resolve();

  constructor(key: string, stored: StoredMemory) {
    this.#key = key;
    this.#stored = stored;
  }

  /** Opens what could not be saved earlier, or else what is stored. */
  open(): Promise<string> {
    return this.#enqueue(async () => {
      if (this.#unsaved === null) this.#known = await this.#stored.read();
      return this.#show(this.#unsaved ?? this.#known ?? '');
    });
  }

  /** Follows a change that was made elsewhere, as long as there is nothing unsaved here. */
  refresh(): void {
    this.#follow().catch(() => undefined);
  }

  /** Saved while the user types on, so that an agent reads it before it changes the text. */
  edit(text: string): void {
    this.#unsaved = text;
    if (this.saveState.getState() === 'unsaved') return;
    this.#enter('unsaved');
    this.#timer = setTimeout(() => void this.flush(), SAVE_DELAY_MS);
  }

  /** Saves at once. Never rejects: a failure is shown to the user until a later save succeeds. */
  flush(): Promise<void> {
    return this.#enqueue(() => this.#save()).catch((error: unknown) =>
      error instanceof MemoryConflict ? this.#reportConflict() : this.#reportFailure(error),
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

  /** Hands over text that could not be saved here, and forgets it once `keep` has it. */
  moveUnsaved(keep: (text: string) => Promise<unknown>): Promise<void> {
    return this.#enqueue(async () => {
      if (this.#unsaved === null) return;
      await keep(this.#unsaved);
      this.#settle('idle');
    });
  }

  /** No request of the queue, so that what the user types meanwhile can be saved at once. */
  async #follow(): Promise<void> {
    await this.#queue;
    const known = this.#known;
    if (this.#unsaved !== null || known === undefined) return;
    const text = await this.#stored.read();
    if (this.#unsaved !== null || this.#known !== known || text === known) return;
    this.#known = text;
    this.#show(text);
  }

  async #save(): Promise<void> {
    const text = this.#unsaved;
    if (text === null) return;
    this.#enter('saving');
    try {
      this.#known = await this.#stored.write(text, this.#known);
    } catch (error) {
      this.saveState.setState('error');
      throw error;
    }
    if (this.#unsaved !== text) return;
    this.#settle('saved');
    this.#timer = setTimeout(() => this.#enter('idle'), SAVED_SHOWN_MS);
  }

  #reportFailure(error: unknown): void {
    appToast.error('Failed to save memory', {
      id: this.#key,
      description: getUserErrorMessage(error),
      ...UNTIL_CLOSED,
      action: {
        label: 'Retry',
        onClick: (event) => {
          event.preventDefault();
          void this.flush();
        },
      },
    });
  }

  /** Either text may hold what the user needs, so only they can choose. */
  #reportConflict(): void {
    appToast.error('This memory was changed elsewhere', {
      id: this.#key,
      description:
        'What you typed is not saved yet. Saving it replaces what was changed. If you close the window first, it becomes a memory of its own.',
      ...UNTIL_CLOSED,
      action: {
        label: 'Save mine',
        onClick: () => {
          this.#known = undefined;
          void this.flush();
        },
      },
      cancel: {
        label: 'Discard mine',
        onClick: () => {
          this.#settle('idle');
          this.open().catch(() => undefined);
        },
      },
    });
  }

  #show(text: string): string {
    this.opened.setState(({ version }) => ({ text, version: version + 1 }));
    return text;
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

/** By the path of a personal memory, or by team, workspace and slug. */
export const memoryDrafts = new Map<string, MemoryDraft>();

/** A draft outlives its editor, so that leaving a memory whose save has failed loses nothing. */
export function memoryDraftFor(key: string, stored: StoredMemory): MemoryDraft {
  const draft = memoryDrafts.get(key) ?? new MemoryDraft(key, stored);
  memoryDrafts.set(key, draft);
  return draft;
}
