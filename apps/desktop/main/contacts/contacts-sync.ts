/*
 * Keeps the contacts file in step with the Mac's address books and remembers what they held.
 * Starting folds in the old caches, syncs at once and sets a timer that renews itself until
 * stopped. A sync reads the databases in parallel, merges their contacts by comparing the stamps
 * of the last merge with those of now, and then saves the new stamps for the next one. Failed
 * reads and merges are logged and reported.
 */
import { randomInt } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
import { mainLog } from '@ostral/shared/logging/logger';
import { type CommandRunner, runCommand } from '@ostral/shared/process/command-runner';
import { recordError, recordWarning } from '@ostral/shared/telemetry/record-error';
import { z } from 'zod';
import type { NotificationService } from '../notifications/notification-service';
import { PRIVACY_PANES } from '../platform/privacy-permissions';
import { type AddressBookContact, findAddressBooks, readAddressBook } from './address-book';
import { migrateOldContactsCache } from './legacy-cache';
import { mergeIntoContactsFile, stampEntries } from './merge-contacts';

const HOUR_MS = 60 * 60_000;
const SYNC_INTERVAL_MS = 24 * HOUR_MS;

/**
 * A missing or damaged state counts as no stamps. The merge then takes every entry for new, so it
 * can add back what was deleted but removes nothing.
 */
const stateSchema = z.object({ stamps: z.array(z.string()) }).catch({ stamps: [] });
const statePath = () => join(getMemoryDir(), 'contacts-sync-state.json');

function readStamps(): Set<string> {
  const text = existsSync(statePath()) ? readFileSync(statePath(), 'utf8') : '';
  return new Set(stateSchema.parse(tryParseJson(text)).stamps);
}

/**
 * Brings what has changed in Apple Contacts into the agent's contacts file once a day, so that it knows people by name.
 * What was deleted or corrected there stays so. For macOS.
 */
export class ContactsSync {
  /**
   * Stays set for the life of the instance, so several refused databases or later syncs do not ask
   * again.
   */
  private hasAskedForAccess = false;
  private timer?: NodeJS.Timeout;

  constructor(
    private readonly notifications: Pick<NotificationService, 'showCapabilityBlockNotification'>,
    private readonly run: CommandRunner = runCommand,
  ) {}

  start(): void {
    migrateOldContactsCache();
    // The first repeat comes 24 hours and a random part of an hour after the start, the later ones
    // 24 hours apart.
    this.syncAndRepeat(SYNC_INTERVAL_MS + randomInt(HOUR_MS));
  }

  stop(): void {
    // Only the next run is cancelled; a sync under way goes on to its end.
    clearTimeout(this.timer);
  }

  /** Never rejects. */
  async syncContacts(): Promise<void> {
    const databases = findAddressBooks(homedir());
    if (databases.length === 0)
      return mainLog.info('[contacts] No AddressBook database found — skipping sync');
    // Each read catches its own failure, so one bad account does not keep the others from being
    // merged. Undefined means failed, while an empty list means read and empty.
    const read = await Promise.all(databases.map((database) => this.read(database)));
    const contacts = read.flatMap((cards = []) => cards);
    // Returning here leaves both the file and the stamps alone, so address books that are empty or
    // all unreadable remove nobody.
    if (contacts.length === 0)
      return mainLog.info(
        '[contacts] AddressBook query returned 0 contacts with phone/email — skipping merge',
      );
    try {
      const before = readStamps();
      // An account that could not be read still holds what it held.
      const now = new Set([...(read.includes(undefined) ? before : []), ...stampEntries(contacts)]);
      const total = mergeIntoContactsFile(contacts, { before, now });
      // Saved after the merge, because stamps of entries that never reached the file would make
      // the next sync take them for deleted by the user.
      atomicWriteFileSync(statePath(), JSON.stringify({ stamps: [...now] }));
      mainLog.info(
        `[contacts] Merged ${contacts.length} AddressBook contacts into contacts.md (${total} total entries)`,
      );
    } catch (error) {
      this.recordContactsSyncFailure(error);
    }
  }

  private async read(database: string): Promise<AddressBookContact[] | undefined> {
    try {
      return await readAddressBook(database, this.run);
    } catch (error) {
      this.recordContactsSyncFailure(error);
      return undefined;
    }
  }

  private syncAndRepeat(afterMs: number): void {
    void this.syncContacts();
    // The timer is set without waiting for the sync, and unref keeps it from holding the process
    // open.
    this.timer = setTimeout(() => this.syncAndRepeat(SYNC_INTERVAL_MS), afterMs).unref();
  }

  private recordContactsSyncFailure(error: unknown): void {
    const message = toErrorMessage(error);
    const attributes = { 'error.type': 'contacts_sync' };
    mainLog.warn(`[contacts] Sync failed (non-fatal): ${message}`);
    // A refusal is known only by the tool's error text, which readAddressBook puts into its
    // message.
    if (!/authorization denied|not authorized/i.test(message)) {
      recordError(error, attributes);
      return;
    }
    recordWarning('contacts.permission_denied', error, attributes);
    if (this.hasAskedForAccess) return;
    this.hasAskedForAccess = true;
    this.notifications.showCapabilityBlockNotification(
      'Turn on contact names',
      'Ostral needs Full Disk Access to read your Contacts — until then, staged messages show phone numbers instead of names. Grant access in System Settings.',
      PRIVACY_PANES.fullDiskAccess,
    );
  }
}
