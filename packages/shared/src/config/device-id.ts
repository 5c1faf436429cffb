import { randomUUID } from 'node:crypto';
import { DeviceId } from '@ostral/ids/kinds';
import { mainLog } from '../logging/logger';
import { loadStoredConfig, setConfigValue } from './config-file';

let cachedId: DeviceId | undefined;
let isPersisted = false;

/** Older files hold a bare UUID. Anything else that is not an id counts as absent and is replaced. */
function readStoredId(): DeviceId | undefined {
  const stored: unknown = loadStoredConfig()?.deviceId;
  if (typeof stored !== 'string') return undefined;
  const text = stored.toLowerCase();
  return DeviceId.is(text) ? text : DeviceId.fromUuidSchema.safeParse(text).data;
}

/** This installation's anonymous id. Never fails: until it can be stored it lives in memory. */
export function getDeviceId(): DeviceId {
  if (cachedId) return cachedId;
  const stored = readStoredId();
  cachedId = stored ?? DeviceId.fromUuid(randomUUID());
  isPersisted = stored !== undefined;
  persistDeviceId();
  return cachedId;
}

/** Stores an id that was handed out before the configuration file existed. */
export function persistDeviceId(): void {
  if (isPersisted || !cachedId) return;
  try {
    setConfigValue('deviceId', cachedId);
    isPersisted = readStoredId() === cachedId;
  } catch (error) {
    mainLog.warn('Could not store the device id:', error);
  }
}
