import { useEffect, useState } from 'react';
import { rpc } from '../../bridge-client/requests';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { emptyPreferencesForm, type PreferencesFormState, parsePreferencesForm } from './preferences-form';
import { PreferencesSaver } from './preferences-saver';

async function loadForm(): Promise<PreferencesFormState> {
  try {
    return parsePreferencesForm((await rpc('config.readPreferences')).content);
  } catch (error) {
    rendererErrorReporter.reportError('Failed to load stored user preferences', error, {
      'error.type': 'preferences_load_failed',
    });
    // Safe to edit: only the fields that the user changes are ever written.
    return emptyPreferencesForm;
  }
}

/** `form` is null until the file has been read. Edits save themselves, at the latest when the page is left. */
export function usePreferencesForm() {
  const [form, setForm] = useState<PreferencesFormState | null>(null);
  const [saver] = useState(() => new PreferencesSaver());

  useEffect(() => {
    void loadForm().then((loaded) => setForm((current) => current ?? loaded));
    return () => void saver.flush();
  }, [saver]);

  function change(changes: Partial<PreferencesFormState>): void {
    setForm((current) => current && { ...current, ...changes });
    saver.schedule(changes);
  }

  return { form, change };
}
