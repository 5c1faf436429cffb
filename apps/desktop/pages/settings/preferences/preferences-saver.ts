import { rpc } from '../../bridge-client/requests';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { appToast } from '../../ui/app-toast';
import { applyPreferenceChanges, type PreferencesFormState } from './preferences-form';

const SAVE_DELAY_MS = 500;

/** Writes the fields that the user edited, after a pause in typing and one write at a time. */
export class PreferencesSaver {
  #unsaved: Partial<PreferencesFormState> = {};
  #timer: ReturnType<typeof setTimeout> | undefined;
  #writing = Promise.resolve();

  schedule(changes: Partial<PreferencesFormState>): void {
    this.#unsaved = { ...this.#unsaved, ...changes };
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
    if (Object.keys(changes).length === 0) return;
    this.#unsaved = {};
    try {
      const { content } = await rpc('config.readPreferences');
      const result = await rpc('config.writePreferences', {
        content: applyPreferenceChanges(content, changes),
      });
      if (!result.success) throw new Error(result.error);
    } catch (error) {
      this.#unsaved = { ...changes, ...this.#unsaved };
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
