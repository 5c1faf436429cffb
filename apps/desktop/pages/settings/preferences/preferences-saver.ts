import type { UserPreferences } from '@ostral/core/config/user-preferences';
import { rpc } from '../../bridge-client/requests';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { appToast } from '../../ui/app-toast';

const SAVE_DELAY_MS = 500;

export function withChanges(
  current: UserPreferences,
  { location, ...changes }: UserPreferences,
): UserPreferences {
  return { ...current, ...changes, ...(location && { location: { ...current.location, ...location } }) };
}

/** Writes the fields that the user edited, and no others: the agent or another window may have changed those. */
export class PreferencesSaver {
  /** Until a write of all of it has succeeded. */
  #unsaved: UserPreferences | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #lastSave: Promise<void> = Promise.resolve();

  constructor(private readonly show: (stored: UserPreferences) => void) {}

  /** Never rejects. Nothing is shown when it fails, or when the user has typed something meanwhile. */
  async refresh(): Promise<void> {
    try {
      const stored = await rpc('config.readPreferences');
      if (!this.#unsaved) this.show(stored);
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
      await rpc('config.writePreferences', changes);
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
}
