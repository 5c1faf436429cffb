import { createCipheriv, createDecipheriv, createHash, pbkdf2Sync, randomBytes } from 'node:crypto';
import { homedir, hostname } from 'node:os';
import { accountName } from './machine-id';
import type { CredentialStore } from './types';

// magic (8) | flags (4) | salt (32) | reserved (20) | IV (12) | tag (16) | AES-256-GCM ciphertext
const MAGIC = Buffer.from('QUELM01\0', 'ascii');
const SALT_OFFSET = 12;
const SALT_SIZE = 32;
const HEADER_SIZE = 64;
const IV_SIZE = 12;
const TAG_OFFSET = HEADER_SIZE + IV_SIZE;
export const MIN_FILE_SIZE = TAG_OFFSET + 16;

// Stored files open only under these labels: they must never change.
const KEY_LABEL = 'ostralsecret-v2';
const LEGACY_KEY_LABEL = 'ostralsecret-v1';
const PBKDF2_ITERATIONS = 100_000;

function deriveKey(secret: string, salt: Buffer): Buffer {
  return pbkdf2Sync(createHash('sha256').update(secret).digest(), salt, PBKDF2_ITERATIONS, 32, 'sha256');
}

export function deriveCurrentKey(machineId: string, salt: Buffer): Buffer {
  return deriveKey(machineId + KEY_LABEL, salt);
}

export function deriveLegacyKey(salt: Buffer): Buffer {
  return deriveKey(hostname() + accountName() + homedir() + LEGACY_KEY_LABEL, salt);
}

export function createSalt(): Buffer {
  return randomBytes(SALT_SIZE);
}

export function hasMagic(file: Buffer): boolean {
  return file.subarray(0, MAGIC.length).equals(MAGIC);
}

export function readSalt(file: Buffer): Buffer {
  return file.subarray(SALT_OFFSET, SALT_OFFSET + SALT_SIZE);
}

export function encryptStore(store: CredentialStore, key: Buffer, salt: Buffer): Buffer {
  const header = Buffer.alloc(HEADER_SIZE);
  MAGIC.copy(header);
  salt.copy(header, SALT_OFFSET);
  const iv = randomBytes(IV_SIZE);
  const cipher = createCipheriv('aes-256-gcm', key, iv);
  const ciphertext = Buffer.concat([cipher.update(JSON.stringify(store), 'utf8'), cipher.final()]);
  return Buffer.concat([header, iv, cipher.getAuthTag(), ciphertext]);
}

/** Null when the key is wrong or the file was altered. */
export function decryptStore(file: Buffer, key: Buffer): CredentialStore | null {
  try {
    const decipher = createDecipheriv('aes-256-gcm', key, file.subarray(HEADER_SIZE, TAG_OFFSET));
    decipher.setAuthTag(file.subarray(TAG_OFFSET, MIN_FILE_SIZE));
    const plaintext = Buffer.concat([decipher.update(file.subarray(MIN_FILE_SIZE)), decipher.final()]);
    return JSON.parse(plaintext.toString('utf8'));
  } catch {
    return null;
  }
}
