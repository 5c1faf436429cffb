import { execFileSync } from 'node:child_process';
import { createHmac } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { homedir, userInfo } from 'node:os';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { mainLog } from '../logging/logger';

export interface MachineIdentity {
  id: string;
  source: 'hardware' | 'fallback';
}

export interface MachineProbe {
  platform: NodeJS.Platform;
  run(command: string, args: string[]): string;
  /** Null when the file does not exist. */
  readFile(path: string): string | null;
}

// The backend recognises a machine by this hash, so the label must never change.
const MACHINE_HASH_LABEL = 'ostral-machine-key-v1';
const LOOKUP_TIMEOUT_MS = 5000;

const systemProbe: MachineProbe = {
  platform: process.platform,
  run: (command, args) =>
    execFileSync(command, args, { encoding: 'utf8', timeout: LOOKUP_TIMEOUT_MS, windowsHide: true }),
  readFile: (path) => (existsSync(path) ? readFileSync(path, 'utf8') : null),
};

function readHardwareId({ platform, run, readFile }: MachineProbe): string | undefined {
  if (platform === 'darwin') {
    return /"IOPlatformUUID"\s*=\s*"([^"]+)"/.exec(
      run('/usr/sbin/ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice']),
    )?.[1];
  }
  if (platform === 'win32') {
    const key = 'HKEY_LOCAL_MACHINE\\SOFTWARE\\Microsoft\\Cryptography';
    return /MachineGuid\s+REG_SZ\s+(\S+)/.exec(run('reg', ['query', key, '/v', 'MachineGuid']))?.[1];
  }
  return (readFile('/var/lib/dbus/machine-id') ?? readFile('/etc/machine-id'))?.trim();
}

export function lookupHardwareMachineId(probe: MachineProbe = systemProbe): string | null {
  try {
    return readHardwareId(probe) || null;
  } catch (error) {
    mainLog.warn('[machine-id] Hardware UUID lookup failed, using fallback:', toErrorMessage(error));
    return null;
  }
}

/** The account's name. A container may run under a user id that has none. */
export function accountName(): string {
  try {
    return userInfo().username;
  } catch {
    return String(process.getuid?.() ?? '');
  }
}

function fallbackMachineId(): string {
  return `${accountName()}:${homedir()}`;
}

let identity: MachineIdentity | undefined;

/** Looked up once per run, so that one run never derives two keys. */
function getMachineIdentity(): MachineIdentity {
  if (!identity) {
    const id = lookupHardwareMachineId();
    identity = id ? { id, source: 'hardware' } : { id: fallbackMachineId(), source: 'fallback' };
  }
  return identity;
}

export function getStableMachineId(): string {
  return getMachineIdentity().id;
}

/** Names this machine to the backend without giving away the id that keys the credential file. */
export function machineHashHeaders(): Record<string, string> {
  const { id, source } = getMachineIdentity();
  const hash = createHmac('sha256', MACHINE_HASH_LABEL).update(id).digest('hex');
  return { [source === 'hardware' ? 'X-Machine-Hash' : 'X-Machine-Hash-Fallback']: hash };
}
