import type { UserPreferences } from '@ostral/core/config/user-preferences';
import { useEffect } from 'react';
import { create } from 'zustand';
import { onTurnEnd } from '../../bridge-client/turn-end';
import { unsubscribeAll } from '../../stores/subscriptions';
import { flushOnClose } from '../../ui/use-flush-on-leave';
import { PreferencesSaver, withChanges } from './preferences-saver';

/** Both outlive the page, so that leaving it after a failed save loses nothing. */
const useForm = create<{ form: UserPreferences | null }>(() => ({ form: null }));
const saver = new PreferencesSaver((form) => useForm.setState({ form }));
flushOnClose(() => saver.flush());

const refresh = () => saver.refresh();

function change(changes: UserPreferences): void {
  useForm.setState(({ form }) => ({ form: form && withChanges(form, changes) }));
  saver.schedule(changes);
}

/** `form` is null until the file has been read. Edits save themselves, at the latest when the page is left. */
export function usePreferencesForm() {
  const form = useForm((state) => state.form);
  useEffect(() => {
    // Without an answer the form is still safe to edit: only the fields that the user changes are ever written.
    void saver
      .flush()
      .then(refresh)
      .then(() => useForm.setState(({ form: current }) => ({ form: current ?? {} })));
    return unsubscribeAll(onTurnEnd(refresh), () => void saver.flush());
  }, []);
  return { form, change, refresh };
}
