import type { UserPreferences } from '@ostral/core/config/user-preferences';
import { rpc } from '../../bridge-client/requests';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { appToast } from '../../ui/app-toast';

const SAVE_DELAY_MS = 500;

export function withChanges(current: UserPreferences, changes: UserPreferences): UserPreferences {
  return { ...current, ...changes, location: { ...current.location, ...changes.location } };
}

/** Writes the fields that the user edited, after a pause in typing and one write at a time. */
export class PreferencesSaver {
  #unsaved: UserPreferences | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #writing = Promise.resolve();

  schedule(changes: UserPreferences): void {
    this.#unsaved = withChanges(this.#unsaved ?? {}, changes);
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.flush(), SAVE_DELAY_MS);
  }

  /** Never rejects. What could not be written is tried again with the next edit. */
  flush(): Promise<void> {
    clearTimeout(this.#timer);
    this.#writing = this.#writing.then(() => this.#write());
    return this.#writing;
  }

  async #write(): Promise<void> {
    const changes = this.#unsaved;
    if (!changes) return;
    this.#unsaved = undefined;
    try {
      await rpc('config.writePreferences', changes);
    } catch (error) {
      this.#unsaved = withChanges(changes, this.#unsaved ?? {});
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
