import type { UserPreferences } from '@ostral/core/config/user-preferences';
import { debug } from '../logging/debug';
import { getPreferencesPath } from './config-dir';
import { ensureConfigDir } from './ensure-config-dir';
import { readSettingsFile, writeSettingsFile } from './settings-file';

/** Empty when the file is missing or unreadable. */
export function loadPreferences(): UserPreferences {
  const file = readSettingsFile(getPreferencesPath()) ?? {};
  if (!('communicationsGuidance' in file)) return file;

  // The sign-off used to be a free text, switched off by emptying it.
  const { communicationsGuidance, ...rest } = file;
  const preferences = { ...rest, sentViaOstralEnabled: communicationsGuidance !== '' };
  try {
    savePreferences(preferences);
  } catch (error) {
    debug('[config] Could not write back the migrated preferences:', error);
  }
  return preferences;
}

/** Stamps `updatedAt` on the given object and writes it. An unreadable file is set aside first. */
export function savePreferences(preferences: UserPreferences): void {
  ensureConfigDir();
  preferences.updatedAt = Date.now();
  writeSettingsFile(getPreferencesPath(), preferences);
}

/** `location` and `diffViewer` are merged member by member; everything else is replaced. */
export function updatePreferences(updates: UserPreferences): UserPreferences {
  const current = loadPreferences();
  const preferences = {
    ...current,
    ...updates,
    location: updates.location ? { ...current.location, ...updates.location } : current.location,
    diffViewer: updates.diffViewer ? { ...current.diffViewer, ...updates.diffViewer } : current.diffViewer,
  };
  savePreferences(preferences);
  return preferences;
}
