/*
 * Shows the state of the one-way copy to the web and the button that starts it. The hook owns the
 * status and the time of the last sync; this panel turns them into wording. A known time switches
 * the button to "Resync" and the text to what a repeat will overwrite, while the status decides
 * whether the button offers, reports or retries the sync.
 */
import { RotateCw } from 'lucide-react';
import { Button } from '../../ui/button';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { Spinner } from '../../ui/spinner';
import { SettingsPageFrame } from '../settings-page-frame';
import { type SyncStatus, useSyncToWeb } from './use-sync-to-web';

/**
 * `label` is used in the idle state alone; the other two states have fixed wording. The button is
 * disabled during a sync, so a second one can't be started from it, and after an error the same
 * `onClick` serves as the retry.
 */
function StatusActionButton({
  status,
  label,
  onClick,
}: {
  status: SyncStatus;
  label: string;
  onClick: () => void;
}) {
  return (
    <Button
      variant="outline"
      size="sm"
      disabled={status === 'syncing'}
      className={status === 'error' ? 'text-destructive-text' : undefined}
      onClick={onClick}
    >
      {status === 'idle' && label}
      {status === 'syncing' && (
        <>
          <Spinner />
          Syncing
        </>
      )}
      {status === 'error' && (
        <>
          <RotateCw className="size-3.5" />
          Retry
        </>
      )}
    </Button>
  );
}

/**
 * An undefined locale means the runtime's default, and the time is shown in the local time zone.
 */
function formatSyncTime(time: string): string {
  return new Date(time).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' });
}

export function SyncToWebPanel() {
  const { status, lastSyncedAt, sync } = useSyncToWeb();
  return (
    <SettingsPageFrame title="Sync to Web">
      <SettingsSection
        title="Sync to Web"
        description="Copy your skills, personal memory, and automations to Ostral on the web. This is a one-way copy — your web account is updated to match this app, and running it again refreshes it."
        action={
          <StatusActionButton
            status={status}
            label={lastSyncedAt ? 'Resync' : 'Sync to Web'}
            onClick={() => void sync()}
          />
        }
      >
        <SettingsCard className="px-4 py-3.5 text-muted-foreground">
          {lastSyncedAt
            ? `Last synced ${formatSyncTime(lastSyncedAt)}. Resyncing overwrites web edits to items that came from this app; anything you created on the web is left untouched.`
            : 'You haven’t synced yet. Press “Sync to Web” to copy this app to your web account.'}
        </SettingsCard>
      </SettingsSection>
    </SettingsPageFrame>
  );
}
