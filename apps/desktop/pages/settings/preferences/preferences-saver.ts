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

interface Attempt {
  changes: UserPreferences;
  /** What it was to replace. */
  stored: UserPreferences;
}

/** Without the fields that somebody else has changed since the attempt to save them. Notes are joined instead. */
function withoutOutdated(
  changes: UserPreferences,
  stored: UserPreferences,
  failed?: Attempt,
): UserPreferences {
  if (!failed) return changes;
  const fields = Object.keys(changes) as (keyof UserPreferences)[];
  const open = fields.filter(
    (field) =>
      field === 'notes' ||
      changes[field] !== failed.changes[field] ||
      JSON.stringify(stored[field]) === JSON.stringify(failed.stored[field]),
  );
  return Object.fromEntries(open.map((field) => [field, changes[field]]));
}

/**
 * Writes the fields that the user edited, after a pause in typing. Their words are typed into the notes that are stored by
 * then, which the agent or another window may have changed.
 */
export class PreferencesSaver {
  /** Until a write of all of it has succeeded. */
  #unsaved: UserPreferences | undefined;
  #failed: Attempt | undefined;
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
    if (!this.#unsaved) return;
    try {
      const stored = await rpc('config.readPreferences');
      const changes = withoutOutdated(this.#unsaved, stored, this.#failed);
      this.#unsaved = changes;
      this.#failed = { changes, stored };
      await this.#write(this.#failed);
      this.#failed = undefined;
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

  async #write({ changes, stored }: Attempt): Promise<void> {
    const { notes: typed } = changes;
    if (typed === undefined) return rpc('config.writePreferences', changes);
    const notes = addTyped(this.#savedNotes, typed, stored.notes ?? '');
    await rpc('config.writePreferences', { ...changes, notes });
    this.#savedNotes = typed;
  }
}
