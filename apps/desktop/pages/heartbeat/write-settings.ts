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
/** By field, the newest edit until it is stored. It may wait for a pause in typing. */
const unsaved = new Map<string, { timer?: ReturnType<typeof setTimeout>; change: SettingsChange }>();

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

/** In its turn, so that an older edit never follows a newer one. */
function saveField(key: string): void {
  clearTimeout(unsaved.get(key)?.timer);
  lastWrite = lastWrite.then(async () => {
    const edit = unsaved.get(key);
    if (edit && (await write(edit.change)) && unsaved.get(key) === edit) unsaved.delete(key);
  });
}

/** The writes of one text field. Each replaces the one before. */
export function fieldWriter(key: string) {
  function cancel(): void {
    clearTimeout(unsaved.get(key)?.timer);
    unsaved.delete(key);
  }
  function now(change: SettingsChange): void {
    cancel();
    unsaved.set(key, { change });
    saveField(key);
  }
  function afterPause(change: SettingsChange): void {
    cancel();
    unsaved.set(key, { timer: setTimeout(() => saveField(key), TYPING_PAUSE_MS), change });
  }
  return { cancel, now, afterPause };
}

export function flushFieldWriters(): Promise<unknown> {
  for (const key of unsaved.keys()) saveField(key);
  return lastWrite;
}

/** What the user has entered, also when it could not be stored yet. */
export function withUnsavedFields(settings: HeartbeatSettings): HeartbeatSettings {
  return [...unsaved.values()].reduce((shown, { change }) => change(shown), settings);
}

export function setGlobal(fields: HeartbeatSettings['global']): SettingsChange {
  return (settings) => ({ ...settings, global: { ...settings.global, ...fields } });
}
