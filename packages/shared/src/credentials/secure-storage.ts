/*
 * Keeps credentials as one encrypted file on disk and one decrypted copy in memory. Every
 * operation but `clear` starts at `load`, which returns the copy or else tries the primary file
 * and then its backups. Changes build a new store object, and `save` encrypts it and replaces the
 * file atomically. A failed load leaves its reason in `lastLoadIssue` for the health check, and an
 * unreadable primary also blocks writes. The file work is synchronous, so no other operation can
 * slip in between loading and saving.
 */
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { type Attributes, type Span, trace } from '@opentelemetry/api';
import type { CredentialStoreIssue } from '@ostral/core/account/credential-health';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { atomicWriteFileSync } from '../files/atomic-write';
import { mainLog } from '../logging/logger';
import { accountToCredentialId, credentialIdToAccount } from './account-key';
import type { CredentialBackend } from './backend';
import { listBackupFiles, setAside } from './credential-files';
import {
  createSalt,
  decryptStore,
  deriveCurrentKey,
  deriveLegacyKey,
  encryptStore,
  hasMagic,
  MIN_FILE_SIZE,
  readSalt,
} from './file-format';
import { getStableMachineId } from './machine-id';
import type { CredentialFilter, CredentialId, CredentialStore, StoredCredential } from './types';

/**
 * The salt travels with the store because each save encrypts under the salt already in use, which
 * keeps the cached key valid.
 */
interface OpenStore {
  store: CredentialStore;
  salt: Buffer;
}

/**
 * Only the failed kinds carry an `issue`, and callers test for that field. A missing file has
 * none, so a first run does not count as a fault.
 */
type FileReading =
  | ({ kind: 'opened'; legacy: boolean } & OpenStore)
  | { kind: 'missing' }
  /** "unreadable" may pass, and says nothing of the content; "unusable" is a verdict on the content. */
  | { kind: 'unreadable' | 'unusable'; issue: CredentialStoreIssue };

const FILTER_FIELDS = [
  'type',
  'workspaceId',
  'sourceId',
  'customMcpScope',
  'customMcpScopeId',
  'serverKey',
  'slot',
] as const;

/**
 * The action has to be synchronous: the span ends as soon as it returns, which would be before a
 * returned promise settles. Errors pass through to the caller.
 */
function traced<Result>(name: string, attributes: Attributes, action: (span: Span) => Result): Result {
  const span = trace.getTracer('credentials').startSpan(name, { attributes });
  try {
    return action(span);
  } finally {
    span.end();
  }
}

/**
 * Every credential in one file, encrypted under a key bound to this machine. A file that does not open
 * is never deleted or overwritten: the machine id may just have been unavailable for one run, and the
 * next load that finds no usable primary file tries it again.
 */
export class SecureStorageBackend implements CredentialBackend {
  readonly name = 'secure-storage';
  readonly priority = 100;
  /**
   * While this is set, the disk is not read again. It stays undefined after a load that found
   * nothing, so the next operation tries the files anew.
   */
  private open: OpenStore | undefined;
  private lastLoadIssue: CredentialStoreIssue | null = null;
  private primaryUnreadable = false;
  /** Derivation is slow on purpose, and a file that does not open is tried at every operation. */
  private readonly keys = new Map<string, Buffer>();

  constructor(
    private readonly file: string,
    private readonly machineId: () => string = getStableMachineId,
  ) {}

  async isAvailable(): Promise<boolean> {
    return true;
  }

  async get(id: CredentialId): Promise<StoredCredential | null> {
    return this.load()?.store.credentials[credentialIdToAccount(id)] ?? null;
  }

  async set(id: CredentialId, credential: StoredCredential): Promise<void> {
    // `loadForWrite` throws on an unreadable primary, so a new store is started only when the
    // primary is missing or unusable and no backup opened.
    const { store, salt } = this.loadForWrite() ?? this.startFromScratch(id);
    // Kept in memory even when the write fails: a rotated refresh token cannot be had again.
    this.open = {
      store: withCredentials(store, { ...store.credentials, [credentialIdToAccount(id)]: credential }),
      salt,
    };
    // If this throws, the caller sees the error while `open` already has the new credential, and
    // the next successful save writes it too.
    this.save(this.open);
  }

  async delete(id: CredentialId): Promise<boolean> {
    const open = this.loadForWrite();
    if (!open) return false;
    // Copies the other entries and leaves the loaded store untouched, since it must stay valid if
    // the save fails.
    const { [credentialIdToAccount(id)]: removed, ...kept } = open.store.credentials;
    if (!removed) return false;
    // Forgotten only once the file no longer holds it, so that a failed delete can be repeated.
    this.save({ store: withCredentials(open.store, kept), salt: open.salt });
    return true;
  }

  async list(filter: CredentialFilter = {}): Promise<CredentialId[]> {
    // Account names that do not parse are dropped. An unset filter field matches everything, so {
    // workspaceId: 'w1' } keeps each id of that workspace whatever its type.
    return Object.keys(this.load()?.store.credentials ?? {})
      .flatMap((account) => accountToCredentialId(account) ?? [])
      .filter((id) => FILTER_FIELDS.every((field) => !filter[field] || filter[field] === id[field]));
  }

  async clear(): Promise<void> {
    // Memory is emptied before the files are removed. If a removal throws, the next operation
    // therefore reads what is really left on disk.
    this.open = undefined;
    this.lastLoadIssue = null;
    this.keys.clear();
    // Backups first: one left beside a missing primary would be recovered.
    for (const path of [...listBackupFiles(this.file), this.file]) rmSync(path, { force: true });
  }

  async checkHealth(): Promise<CredentialStoreIssue | null> {
    // After a recovery `lastLoadIssue` still holds the fault of the primary, but the store is
    // usable, so a successful load outranks it.
    return this.load() ? null : this.lastLoadIssue;
  }

  /**
   * Separates "there is nothing to open", where a write may start a new store, from "the content
   * is unknown", where a write could replace good credentials.
   */
  private loadForWrite(): OpenStore | undefined {
    const open = this.load();
    if (!open && this.primaryUnreadable) {
      throw new Error(`Credential file could not be read. ${this.lastLoadIssue?.error}`);
    }
    return open;
  }

  private load(): OpenStore | undefined {
    return (
      this.open ??
      traced('credentials.load_store', {}, (span) => {
        // The call fills `this.open` as a side effect; its result only names the source for the
        // span. The span receives account names, not secret values.
        const source = this.openFirstUsableFile(span);
        const accounts = Object.keys(this.open?.store.credentials ?? {});
        span.setAttributes(
          source
            ? {
                'credentials.source': source,
                'credentials.count': accounts.length,
                'credentials.keys': accounts.join(', '),
              }
            : { 'credentials.result': 'empty' },
        );
        return this.open;
      })
    );
  }

  private openFirstUsableFile(span: Span): 'primary' | 'backup' | undefined {
    const primary = this.read(this.file, 'primary', span);
    this.lastLoadIssue = 'issue' in primary ? primary.issue : null;
    this.primaryUnreadable = primary.kind === 'unreadable';
    if (primary.kind === 'opened') {
      // Set before the rewrite below, so that if moving a legacy file to the current key fails,
      // later operations can still work from memory.
      this.open = primary;
      if (primary.legacy) this.save(primary);
      return 'primary';
    }
    // The primary may be intact and newer than any backup.
    if (this.primaryUnreadable) return undefined;

    for (const path of listBackupFiles(this.file)) {
      const backup = this.read(path, 'backup', span);
      // The first issue wins: a fault of the primary is kept, and one of a backup counts only when
      // the primary was missing.
      if ('issue' in backup) this.lastLoadIssue ??= backup.issue;
      if (backup.kind !== 'opened') continue;
      mainLog.info('[credentials] Recovered credentials from backup file');
      span.setAttribute('credentials.recovered_from_backup', true);
      // The order matters. The unusable primary is moved away before `save` would replace it, and
      // the backup is removed only after its content has been written as the new primary.
      this.setPrimaryAside();
      this.save(backup);
      rmSync(path, { force: true });
      return 'backup';
    }
    return undefined;
  }

  private read(path: string, label: 'primary' | 'backup', span: Span): FileReading {
    const note = (event: string, attributes?: Attributes) =>
      span.addEvent(`credentials.${event}`, { 'credentials.file': label, ...attributes });

    let file: Buffer;
    try {
      file = readFileSync(path);
    } catch (error) {
      // Only ENOENT means that there is no file. Any other error, such as denied access, leaves
      // the content unknown and so must not lead to a new store.
      if (getErrorCode(error) === 'ENOENT') {
        note('file_missing');
        return { kind: 'missing' };
      }
      note('file_read_error', { 'error.message': toErrorMessage(error) });
      const message = 'Credential file could not be read.';
      return { kind: 'unreadable', issue: { type: 'file_corrupted', message, error: toErrorMessage(error) } };
    }
    // The cheap checks come first, so the slow key derivation is reached only by a file with a
    // plausible size and header.
    if (file.length < MIN_FILE_SIZE) {
      note('file_too_small', { 'credentials.file_size': file.length });
      const message = 'Credential file is too small to contain encrypted credentials.';
      return { kind: 'unusable', issue: { type: 'file_corrupted', message, error: `size=${file.length}` } };
    }
    if (!hasMagic(file)) {
      note('bad_magic');
      return {
        kind: 'unusable',
        issue: { type: 'file_corrupted', message: 'Credential file has an invalid header.' },
      };
    }

    const salt = readSalt(file);
    // The current key is tried first. Success with the second one marks the file as legacy, which
    // makes the caller rewrite it.
    for (const legacy of [false, true]) {
      const store = decryptStore(file, this.key(salt, legacy));
      if (store) return { kind: 'opened', store, salt, legacy };
    }
    note('decryption_failed', { 'credentials.file_size': file.length });
    const message = 'Credential file could not be decrypted on this device.';
    return { kind: 'unusable', issue: { type: 'decryption_failed', message } };
  }

  /**
   * One salt can have two entries, such as "false:ab12" and "true:ab12". The machine id is not
   * part of the name: it is asked for when a current key is first derived for a salt, and that key
   * then serves until `clear`.
   */
  private key(salt: Buffer, legacy = false): Buffer {
    const name = `${legacy}:${salt.toString('hex')}`;
    const key =
      this.keys.get(name) ?? (legacy ? deriveLegacyKey(salt) : deriveCurrentKey(this.machineId(), salt));
    this.keys.set(name, key);
    return key;
  }

  /**
   * Returns an empty store that exists only in memory until `set` saves it. The trigger serves the
   * trace and the log alone.
   */
  private startFromScratch(trigger: CredentialId): OpenStore {
    // Both facts are gathered before the primary is moved aside, which would change the answers.
    const fileExisted = existsSync(this.file);
    const backupExisted = listBackupFiles(this.file).length > 0;
    const attributes = {
      'credentials.file_existed': fileExisted,
      'credentials.backup_existed': backupExisted,
      'credentials.trigger_credential_type': trigger.type,
      'credentials.trigger_connection_slug': trigger.connectionSlug,
    };
    traced('credentials.created_from_scratch', attributes, () => {
      // A first run has lost nothing.
      if (!fileExisted && !backupExisted) return;
      mainLog.warn(
        `[credentials] Creating new credential store — previous credentials lost (file=${fileExisted}, backup=${backupExisted}, trigger=${trigger.type})`,
      );
    });
    this.setPrimaryAside();
    const now = Date.now();
    return {
      store: { version: 1, credentials: {}, metadata: { createdAt: now, updatedAt: now } },
      salt: createSalt(),
    };
  }

  private setPrimaryAside(): void {
    if (!existsSync(this.file)) return;
    traced('credentials.corrupted_file', { 'credentials.file_path': this.file }, (span) => {
      const backup = setAside(this.file);
      mainLog.warn(`[credentials] Credential file unreadable — backing up to ${backup}`);
      span.setAttribute('credentials.action', 'backed_up');
    });
  }

  private save({ store, salt }: OpenStore): void {
    // The mode applies to folders created here; an existing folder keeps its own.
    mkdirSync(dirname(this.file), { recursive: true, mode: 0o700 });
    // Without the legacy flag this is the current key, so any save also completes the move away
    // from a legacy one.
    const bytes = encryptStore(store, this.key(salt), salt);
    traced('disk.write.credentials', { 'disk.path': this.file }, () =>
      atomicWriteFileSync(this.file, bytes, { mode: 0o600, flush: true }),
    );
    // Reached only when the write succeeded. `delete` relies on this to keep its entry in memory
    // after a failure.
    this.open = { store, salt };
  }
}

/**
 * Returns a new store with a fresh `updatedAt`. Recovery and legacy rewrites bypass it, so they
 * keep the old time.
 */
function withCredentials(
  store: CredentialStore,
  credentials: CredentialStore['credentials'],
): CredentialStore {
  return { ...store, credentials, metadata: { ...store.metadata, updatedAt: Date.now() } };
}
