import {
  type HeartbeatSettings,
  shouldReplaceCachedHeartbeatSettings,
} from '@ostral/core/heartbeat/heartbeat-settings';
import { ipcDataOrThrow } from '../bridge-client/requests';
import { useDataStore } from '../stores/data/data-state';
import { mutateResource } from '../stores/data/data-store';
import { toastFailure } from '../ui/toast-failure';

const TYPING_PAUSE_MS = 500;

export type SettingsChange = (settings: HeartbeatSettings) => HeartbeatSettings;

let lastWrite: Promise<unknown> = Promise.resolve();
/** The edits that still wait for a pause in typing, or could not be saved, by field. */
const waiting = new Map<string, { timer?: ReturnType<typeof setTimeout>; change: SettingsChange }>();

/** Answers whether the change is stored. */
async function write(change: SettingsChange): Promise<boolean> {
  const held = useDataStore.getState().heartbeatSettings;
  if (!held) return false;
  try {
    const stored = ipcDataOrThrow(await mutateResource('heartbeatSettings', 'update', change(held)));
    // The next write needs the new version before the refetch brings it.
    useDataStore.setState(({ heartbeatSettings: current }) =>
      current && shouldReplaceCachedHeartbeatSettings(current, stored) ? { heartbeatSettings: stored } : {},
    );
    return true;
  } catch (error) {
    toastFailure('Failed to save heartbeat settings', error);
    return false;
  }
}

/** Writes take turns, each on the newest record, so a window never conflicts with itself. A failure is shown. */
export function updateHeartbeatSettings(change: SettingsChange): Promise<boolean> {
  const isStored = lastWrite.then(() => write(change));
  lastWrite = isStored;
  return isStored;
}

/** The writes of one text field. Each replaces the one that still waits under the same key. */
export function fieldWriter(key: string) {
  function cancel(): void {
    clearTimeout(waiting.get(key)?.timer);
    waiting.delete(key);
  }
  function now(change: SettingsChange): void {
    cancel();
    void updateHeartbeatSettings(change).then((isStored) => {
      if (!isStored && !waiting.has(key)) waiting.set(key, { change });
    });
  }
  function afterPause(change: SettingsChange): void {
    cancel();
    waiting.set(key, { timer: setTimeout(() => now(change), TYPING_PAUSE_MS), change });
  }
  return { cancel, now, afterPause };
}

export function flushFieldWriters(): Promise<unknown> {
  for (const [key, { change }] of [...waiting]) fieldWriter(key).now(change);
  return lastWrite;
}

export function setGlobal(fields: HeartbeatSettings['global']): SettingsChange {
  return (settings) => ({ ...settings, global: { ...settings.global, ...fields } });
}
