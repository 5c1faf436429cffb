import type { UserPreferences } from '@ostral/core/config/user-preferences';
import { rpc } from '../../bridge-client/requests';
import { retypeText } from '../../markdown-editor/retype-text';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { appToast } from '../../ui/app-toast';

const SAVE_DELAY_MS = 500;

export function withChanges(
  current: UserPreferences,
  { location, ...changes }: UserPreferences,
): UserPreferences {
  return { ...current, ...changes, ...(location && { location: { ...current.location, ...location } }) };
}

/** Two first notes are two lines. */
const addTyped = (known: string, typed: string, stored: string) =>
  known.trim()
    ? retypeText(known, typed, stored)
    : [...new Set([typed, stored])].filter((text) => text.trim()).join('\n');

/**
 * Writes the fields that the user edited, after a pause in typing. Their words are typed into the notes that are stored by
 * then, which the agent or another window may have changed.
 */
export class PreferencesSaver {
  /** Until a write of all of it has succeeded. */
  #unsaved: UserPreferences | undefined;
  /** The text of the form that the stored notes contain. */
  #savedNotes = '';
  #timer: ReturnType<typeof setTimeout> | undefined;
  #lastSave: Promise<void> = Promise.resolve();

  constructor(private readonly show: (stored: UserPreferences) => void) {}

  /** Never rejects. Nothing is shown when it fails, or when the user has typed something meanwhile. */
  async refresh(): Promise<void> {
    try {
      const stored = await rpc('config.readPreferences');
      if (this.#unsaved) return;
      this.#savedNotes = stored.notes ?? '';
      this.show(stored);
    } catch (error) {
      rendererErrorReporter.reportError('Failed to load stored user preferences', error, {
        'error.type': 'preferences_load_failed',
      });
    }
  }

  schedule(changes: UserPreferences): void {
    this.#unsaved = withChanges(this.#unsaved ?? {}, changes);
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.flush(), SAVE_DELAY_MS);
  }

  /** Never rejects. What could not be written goes with the next edit. */
  flush(): Promise<void> {
    clearTimeout(this.#timer);
    this.#lastSave = this.#lastSave.then(() => this.#save());
    return this.#lastSave;
  }

  async #save(): Promise<void> {
    const changes = this.#unsaved;
    if (!changes) return;
    try {
      await this.#write(changes);
      if (this.#unsaved === changes) this.#unsaved = undefined;
      await this.refresh();
    } catch (error) {
      rendererErrorReporter.reportError('Failed to save preferences', error, {
        'error.type': 'preferences_save_failed',
      });
      appToast.error('Failed to save preferences', {
        id: 'preferences-save',
        action: { label: 'Retry', onClick: () => void this.flush() },
      });
    }
  }

  async #write(changes: UserPreferences): Promise<void> {
    const { notes: typed } = changes;
    if (typed === undefined) return rpc('config.writePreferences', changes);
    const { notes: stored = '' } = await rpc('config.readPreferences');
    await rpc('config.writePreferences', { ...changes, notes: addTyped(this.#savedNotes, typed, stored) });
    this.#savedNotes = typed;
  }
}
