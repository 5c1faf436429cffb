import { randomInt } from 'node:crypto';
import { homedir } from 'node:os';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { mainLog } from '@ostral/shared/logging/logger';
import { type CommandRunner, runCommand } from '@ostral/shared/process/command-runner';
import { recordError, recordWarning } from '@ostral/shared/telemetry/record-error';
import type { NotificationService } from '../notifications/notification-service';
import { PRIVACY_PANES } from '../platform/privacy-permissions';
import { findAddressBooks, readAddressBook } from './address-book';
import { migrateOldContactsCache } from './legacy-cache';
import { mergeIntoContactsFile } from './merge-contacts';

const HOUR_MS = 60 * 60_000;
const SYNC_INTERVAL_MS = 24 * HOUR_MS;

/** Copies Apple Contacts into the agent's contacts file once a day, so that it knows people by name. For macOS. */
export class ContactsSync {
  private hasAskedForAccess = false;
  private timer?: NodeJS.Timeout;

  constructor(
    private readonly notifications: Pick<NotificationService, 'showCapabilityBlockNotification'>,
    private readonly run: CommandRunner = runCommand,
  ) {}

  start(): void {
    migrateOldContactsCache();
    this.syncAndRepeat(SYNC_INTERVAL_MS + randomInt(HOUR_MS));
  }

  stop(): void {
    clearTimeout(this.timer);
  }

  /** Never rejects. */
  async syncContacts(): Promise<void> {
    const databases = findAddressBooks(homedir());
    if (databases.length === 0) mainLog.info('[contacts] No AddressBook database found — skipping sync');
    for (const database of databases) await this.syncAddressBook(database);
  }

  private async syncAddressBook(database: string): Promise<void> {
    try {
      const contacts = await readAddressBook(database, this.run);
      if (contacts.length === 0)
        return mainLog.info(
          '[contacts] AddressBook query returned 0 contacts with phone/email — skipping merge',
        );
      const total = mergeIntoContactsFile(contacts);
      mainLog.info(
        `[contacts] Merged ${contacts.length} AddressBook contacts into contacts.md (${total} total entries)`,
      );
    } catch (error) {
      this.recordContactsSyncFailure(error);
    }
  }

  private syncAndRepeat(afterMs: number): void {
    void this.syncContacts();
    this.timer = setTimeout(() => this.syncAndRepeat(SYNC_INTERVAL_MS), afterMs).unref();
  }

  private recordContactsSyncFailure(error: unknown): void {
    const message = toErrorMessage(error);
    const attributes = { 'error.type': 'contacts_sync' };
    mainLog.warn(`[contacts] Sync failed (non-fatal): ${message}`);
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
