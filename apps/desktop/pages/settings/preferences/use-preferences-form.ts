import type { UserPreferences } from '@ostral/core/config/user-preferences';
import { useCallback, useEffect, useState } from 'react';
import { rpc } from '../../bridge-client/requests';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { useFlushOnLeave } from '../../ui/use-flush-on-leave';
import { PreferencesSaver, withChanges } from './preferences-saver';

async function load(): Promise<UserPreferences> {
  try {
    return await rpc('config.readPreferences');
  } catch (error) {
    rendererErrorReporter.reportError('Failed to load stored user preferences', error, {
      'error.type': 'preferences_load_failed',
    });
    // Safe to edit: only the fields that the user changes are ever written.
    return {};
  }
}

/** `form` is null until the file has been read. Edits save themselves, at the latest when the page is left. */
export function usePreferencesForm() {
  const [form, setForm] = useState<UserPreferences | null>(null);
  const [saver] = useState(() => new PreferencesSaver());
  useEffect(() => void load().then((loaded) => setForm((current) => current ?? loaded)), []);
  useFlushOnLeave(useCallback(() => void saver.flush(), [saver]));

  function change(changes: UserPreferences): void {
    setForm((current) => current && withChanges(current, changes));
    saver.schedule(changes);
  }

  return { form, change };
}
