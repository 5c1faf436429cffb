import { createCipheriv, createDecipheriv, hkdfSync, randomBytes } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
import { renameFileSync } from '@ostral/shared/files/rename-file';

const KEY_BYTES = 32;
const IV_BYTES = 12;
const TAG_BYTES = 16;

/** The backend's keys, derived from one random file that only its owner can read. */
export class Vault {
  readonly signingKey: Uint8Array;
  private readonly sealingKey: Uint8Array;

  constructor(keyFile: string) {
    const master = loadMasterKey(keyFile);
    const derive = (purpose: string) => new Uint8Array(hkdfSync('sha256', master, '', purpose, KEY_BYTES));
    this.signingKey = derive('signing');
    this.sealingKey = derive('sealing');
  }

  seal(secret: string): Uint8Array {
    const iv = randomBytes(IV_BYTES);
    const cipher = createCipheriv('aes-256-gcm', this.sealingKey, iv);
    const sealed = Buffer.concat([cipher.update(secret, 'utf8'), cipher.final()]);
    return Buffer.concat([iv, cipher.getAuthTag(), sealed]);
  }

  /** Answers nothing for what another key sealed. */
  unseal(sealed: Uint8Array): string | undefined {
    try {
      const decipher = createDecipheriv('aes-256-gcm', this.sealingKey, sealed.subarray(0, IV_BYTES));
      decipher.setAuthTag(sealed.subarray(IV_BYTES, IV_BYTES + TAG_BYTES));
      return Buffer.concat([
        decipher.update(sealed.subarray(IV_BYTES + TAG_BYTES)),
        decipher.final(),
      ]).toString();
    } catch {
      return undefined;
    }
  }
}

function loadMasterKey(path: string): Buffer {
  if (existsSync(path)) {
    const stored = readFileSync(path);
    if (stored.length === KEY_BYTES) return stored;
    renameFileSync(path, `${path}.unreadable-${Date.now()}`);
  }
  const key = randomBytes(KEY_BYTES);
  atomicWriteFileSync(path, key, { mode: 0o600, flush: true });
  return key;
}
