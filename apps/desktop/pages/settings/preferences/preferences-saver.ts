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

/** Writes the fields that the user edited, after a pause in typing. Requests are answered in their order. */
export class PreferencesSaver {
  /** Until a write of all of it has succeeded. */
  #unsaved: UserPreferences | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;

  /** Never rejects. Nothing when it fails, or when the user has typed something meanwhile. */
  async read(): Promise<UserPreferences | undefined> {
    try {
      const stored = await rpc('config.readPreferences');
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

  /** Waits for no other request, as the page may be about to go. What could not be written goes with the next edit. */
  async flush(): Promise<void> {
    clearTimeout(this.#timer);
    const changes = this.#unsaved;
    if (!changes) return;
    try {
      await rpc('config.writePreferences', changes);
      if (this.#unsaved === changes) this.#unsaved = undefined;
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
