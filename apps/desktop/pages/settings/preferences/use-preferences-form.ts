import type { UserPreferences } from '@ostral/core/config/user-preferences';
import { useCallback, useEffect, useState } from 'react';
import { useFlushOnLeave } from '../../ui/use-flush-on-leave';
import { PreferencesSaver, withChanges } from './preferences-saver';

/** `form` is null until the file has been read. Edits save themselves, at the latest when the page is left. */
export function usePreferencesForm() {
  const [form, setForm] = useState<UserPreferences | null>(null);
  const [saver] = useState(() => new PreferencesSaver(setForm));
  const refresh = useCallback(() => saver.refresh(), [saver]);
  useEffect(() => {
    // Without an answer the form is still safe to edit: only the fields that the user changes are ever written.
    void refresh().then(() => setForm((current) => current ?? {}));
  }, [refresh]);
  useFlushOnLeave(useCallback(() => saver.flush(), [saver]));

  function change(changes: UserPreferences): void {
    setForm((current) => current && withChanges(current, changes));
    saver.schedule(changes);
  }

  return { form, change, refresh };
}
