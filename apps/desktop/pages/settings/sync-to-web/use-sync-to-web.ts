/*
 * Runs the copy to the web and keeps its status and the time of the last success for the panel.
 * The time is read once on mount and replaced after each successful run.
 */
import type { SyncToWebResult } from '@ostral/contract/rpc/sync-to-web';
import { countOf } from '@ostral/core/text/count-of';
import { useEffect, useState } from 'react';
import { IpcCallError } from '../../bridge-client/errors';
import { rpc } from '../../bridge-client/requests';
import { appToast } from '../../ui/app-toast';

export type SyncStatus = 'idle' | 'syncing' | 'error';

function announce({ attention }: SyncToWebResult): void {
  // Counts the entries that carry exactly this reason.
  const count = (reason: string) => attention.filter((entry) => entry.reason === reason).length;
  // An incomplete upload takes the place of the success toast, so conflicts aren't mentioned in
  // that case.
  if (count('local_upload_incomplete') > 0) {
    appToast.warning(
      "Synced, but this computer's latest changes couldn't be uploaded. Try again in a moment.",
    );
    return;
  }
  const conflicts = count('native_conflict');
  // The leading space joins it to the first sentence; with 0 conflicts it is left out.
  const remark = ` ${countOf(conflicts, 'item')} already on the web were left as-is.`;
  appToast.success(`Synced to the web.${conflicts > 0 ? remark : ''}`);
}

export function useSyncToWeb() {
  const [status, setStatus] = useState<SyncStatus>('idle');
  const [lastSyncedAt, setLastSyncedAt] = useState<string | null>(null);

  // A failed read is only logged: the time stays null and the user can still start a sync.
  useEffect(() => {
    rpc('syncToWeb.getState').then(
      (state) => setLastSyncedAt(state.lastSyncedAt),
      (error: unknown) => console.warn('[SyncToWeb] Failed to read the last sync:', error),
    );
  }, []);

  async function sync(): Promise<void> {
    setStatus('syncing');
    try {
      const result = await rpc('syncToWeb.run');
      setLastSyncedAt(result.lastSyncedAt);
      setStatus('idle');
      announce(result);
    } catch (error) {
      // The time of the last successful sync is kept.
      setStatus('error');
      appToast.error(
        (error instanceof IpcCallError && error.message) || "Sync couldn't complete. Please try again.",
      );
    }
  }

  return { status, lastSyncedAt, sync };
}
