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

/** Writes the fields that the user edited, after a pause in typing. Requests run one at a time. */
export class PreferencesSaver {
  #unsaved: UserPreferences | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #queue = Promise.resolve();

  /** Never rejects. Nothing when it fails, or when the user has typed something meanwhile. */
  async read(): Promise<UserPreferences | undefined> {
    const reading = this.#queue.then(() => rpc('config.readPreferences'));
    this.#queue = reading.then(
      () => undefined,
      () => undefined,
    );
    try {
      const stored = await reading;
      return this.#unsaved ? undefined : stored;
    } catch (error) {
      rendererErrorReporter.reportError('Failed to load stored user preferences', error, {
        'error.type': 'preferences_load_failed',
      });
      return undefined;
    }
  }

  schedule(changes: UserPreferences): void {
    this.#unsaved = withChanges(this.#unsaved ?? {}, changes);
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.flush(), SAVE_DELAY_MS);
  }

  /** Never rejects. What could not be written is tried again with the next edit. */
  flush(): Promise<void> {
    clearTimeout(this.#timer);
    this.#queue = this.#queue.then(() => this.#write());
    return this.#queue;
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
