/*
 * Keeps small notes about app updates in the stored configuration: the version the user dismissed,
 * and markers that carry facts across an installation. Writing undefined clears a value. A consume
 * function reads its marker and then clears it, so a second call finds nothing. When a marker
 * cannot be stored, a warning is logged and the caller carries on.
 */
import { mainLog } from '../logging/logger';
import { loadStoredConfig, setConfigValue } from './config-file';

export function getDismissedUpdateVersion(): string | null {
  return loadStoredConfig()?.dismissedUpdateVersion ?? null;
}

export function setDismissedUpdateVersion(version: string): void {
  setConfigValue('dismissedUpdateVersion', version);
}

export function clearDismissedUpdateVersion(): void {
  setConfigValue('dismissedUpdateVersion', undefined);
}

// The markers below are set just before an update is installed and consumed, once, by the next start.

function warnNotPersisted(what: string): void {
  mainLog.warn(`[storage] Failed to persist pre-update ${what}: config could not be loaded`);
}

export function setPreUpdateVersion(version: string): void {
  if (!setConfigValue('preUpdateVersion', version)) warnNotPersisted('version');
}

export function consumePreUpdateVersion(): string | null {
  const version = loadStoredConfig()?.preUpdateVersion;
  // An empty version counts as no marker.
  if (!version) return null;
  setConfigValue('preUpdateVersion', undefined);
  return version;
}

export function setPreUpdateStartedAt(epochMs: number): void {
  if (!setConfigValue('preUpdateStartedAt', epochMs)) warnNotPersisted('started_at');
}

export function consumePreUpdateStartedAt(): number | null {
  const startedAt = loadStoredConfig()?.preUpdateStartedAt;
  // Compared with undefined because 0 is a valid time and has to be returned and cleared like any
  // other.
  if (startedAt === undefined) return null;
  setConfigValue('preUpdateStartedAt', undefined);
  return startedAt;
}

export function setPreUpdateSilent(silent: boolean): void {
  if (!setConfigValue('preUpdateSilent', silent)) warnNotPersisted('silent flag');
}

/**
 * Leaves the marker in place, so it has to be asked before consumePreUpdateSilent clears it.
 */
export function getPreUpdateSilent(): boolean {
  return loadStoredConfig()?.preUpdateSilent === true;
}

export function consumePreUpdateSilent(): boolean {
  if (!loadStoredConfig()?.preUpdateSilent) return false;
  setConfigValue('preUpdateSilent', undefined);
  return true;
}
