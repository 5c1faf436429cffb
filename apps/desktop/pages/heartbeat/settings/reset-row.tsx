/*
 * Resets all heartbeat settings after the user confirms it in a dialog. The state goes from idle
 * to resetting, then to confirmed on success or back to idle on failure. Whether the dialog is
 * open is kept apart from that, so it can stay open while the reset runs.
 */
import { Check } from 'lucide-react';
import { useEffect, useState } from 'react';
import { ipcDataOrThrow } from '../../bridge-client/requests';
import { mutateResource } from '../../stores/data/data-store';
import { Button } from '../../ui/button';
import { ConfirmDialog } from '../../ui/confirm-dialog';
import { SettingsDescription } from '../../ui/settings/settings-row';
import { SettingsCard } from '../../ui/settings/settings-section';
import { toastFailure } from '../../ui/toast-failure';

const CONFIRMATION_MS = 4000;

export function HeartbeatResetRow() {
  const [state, setState] = useState<'idle' | 'resetting' | 'confirmed'>('idle');
  const [isAsking, setAsking] = useState(false);
  const isConfirmed = state === 'confirmed';
  // Takes the confirmation away after four seconds. A new reset within that time ends the
  // confirmed state, which clears the timer, so an old one cannot set a running reset back to
  // idle.
  useEffect(() => {
    if (!isConfirmed) return;
    const timer = setTimeout(() => setState('idle'), CONFIRMATION_MS);
    return () => clearTimeout(timer);
  }, [isConfirmed]);

  async function reset(): Promise<void> {
    setState('resetting');
    try {
      // A failure can come back as a reply instead of an exception. `ipcDataOrThrow` turns it into
      // one, so both kinds end in the `catch` and never show as confirmed.
      ipcDataOrThrow(await mutateResource('heartbeatSettings', 'run', { action: 'reset' }));
      setState('confirmed');
      // Closes the dialog only on success. After a failure it stays open, so the user can try
      // again from there.
      setAsking(false);
    } catch (error) {
      setState('idle');
      toastFailure('Failed to reset heartbeat', error);
    }
  }

  return (
    <SettingsCard divided={false} className="flex items-center justify-between gap-4 px-4 py-3.5">
      <div aria-live="polite">
        <div className="flex items-center gap-1.5 font-medium text-sm">
          {isConfirmed && <Check className="size-3.5 text-success" />}
          {isConfirmed ? 'Heartbeat reset' : 'Reset all heartbeat settings'}
        </div>
        <SettingsDescription>
          {isConfirmed
            ? 'Restored to defaults across every workspace. Pet preserved. Re-enable a workspace to resume.'
            : 'Clears prompts, schedules, and enabled workspaces across every workspace. Your pet is preserved.'}
        </SettingsDescription>
      </div>
      <Button variant="outline" size="sm" onClick={() => setAsking(true)}>
        Reset
      </Button>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setAsking}
        title="Reset all heartbeat settings?"
        description="This clears prompts, schedules and enabled workspaces. It also deletes the heartbeat's notes under Memory, with all that you wrote in them, and its chats. Only those stay that you have used or that hold documents for you, and are listed with your own. This cannot be undone."
        confirmLabel="Reset"
        destructive
        pending={state === 'resetting'}
        onConfirm={() => void reset()}
      />
    </SettingsCard>
  );
}
