/*
 * Keeps the accounts of connected apps as rows of `app_accounts`, and holds the SQL that creates
 * the table and later merges doubles. Disconnecting only marks a row: `list` then leaves it out
 * and `setState` won't touch it, until `connect` revives it under the same id. Tasks and review
 * items refer to that id, so they survive the round trip.
 */
import { randomUUID } from 'node:crypto';
import type { ConnectedAccount } from '@ostral/core/integrations/integration';
import { z } from 'zod';
import type { Database } from '../storage/database';

/**
 * `connect` relies on the UNIQUE key to run into an earlier row of the same app and index.
 * `self_identifiers` holds a JSON array of strings.
 */
export const APP_ACCOUNTS_TABLE = `CREATE TABLE app_accounts (
  id TEXT PRIMARY KEY,
  workspace_id TEXT NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  slug TEXT NOT NULL,
  account_index INTEGER NOT NULL,
  state TEXT NOT NULL,
  label TEXT,
  account_label TEXT,
  self_identifiers TEXT NOT NULL,
  UNIQUE (workspace_id, slug, account_index)
);`;

/**
 * The highest rowid in each group belongs to the account that was inserted last.
 */
const LATEST = 'SELECT max(rowid) FROM app_accounts GROUP BY workspace_id, slug';
/**
 * Pairs the account a row names with the latest of the same workspace and app: if accounts A and B
 * of one app were added in that order, a `source_id` of A becomes B. It has to run before the
 * older accounts are deleted, because the join finds the app through them.
 */
const toLatest = (table: string) => `UPDATE ${table} SET source_id = latest.id
  FROM app_accounts AS account JOIN app_accounts AS latest USING (workspace_id, slug)
  WHERE account.id = source_id AND latest.rowid IN (${LATEST});`;

/** An app that was connected twice had two accounts of one mailbox. The later one has its present addresses. */
export const ONE_ACCOUNT_PER_APP = `
  ${toLatest('tasks')}
  ${toLatest('review_items')}
  DELETE FROM app_accounts WHERE rowid NOT IN (${LATEST});
  UPDATE app_accounts SET account_index = 0;`;

/**
 * A row as SQLite returns it, with nulls and JSON text, which `list` turns into undefined and an
 * array.
 */
interface Row extends Pick<ConnectedAccount, 'id' | 'accountIndex' | 'state'> {
  label: string | null;
  accountLabel: string | null;
  selfIdentifiers: string;
}

type Identity = Pick<ConnectedAccount, 'accountLabel' | 'selfIdentifiers'>;

/** The accounts of one app in one workspace. */
export class AppAccounts {
  /**
   * The workspace and slug limit `list`, `at` and `connect`. The methods that take an id go by
   * that alone.
   */
  constructor(
    private readonly db: Database,
    private readonly workspaceId: string,
    private readonly slug: string,
  ) {}

  list(): ConnectedAccount[] {
    return this.db
      .all<Row>(
        `SELECT id, account_index AS accountIndex, state, label, account_label AS accountLabel,
                self_identifiers AS selfIdentifiers
         FROM app_accounts WHERE workspace_id = ? AND slug = ? AND state <> 'disconnected' ORDER BY account_index`,
        this.workspaceId,
        this.slug,
      )
      .map((row) => ({
        ...row,
        label: row.label ?? undefined,
        accountLabel: row.accountLabel ?? undefined,
        selfIdentifiers: z.array(z.string()).parse(JSON.parse(row.selfIdentifiers)),
      }));
  }

  /**
   * Matches the stored index, not the position in the list, and finds nothing for a disconnected
   * account.
   */
  at(accountIndex: number): ConnectedAccount | undefined {
    return this.list().find((account) => account.accountIndex === accountIndex);
  }

  /** Renews the given account, or else adds one. One that was disconnected comes back under its id, which its tasks name. */
  connect(
    { accountLabel, selfIdentifiers = [] }: Identity,
    account: Pick<ConnectedAccount, 'id' | 'accountIndex'> = {
      id: randomUUID(),
      accountIndex: this.list().length,
    },
  ): { id: string; accountIndex: number } {
    // After a disconnect, `list` is empty, so the defaults are a fresh UUID and index 0. That
    // index collides with the old row, whose id the update leaves alone, and RETURNING gives that
    // id instead of the UUID. The label isn't updated either, so renewing a connected account
    // keeps the user's name for it.
    const connected = this.db.get<typeof account>(
      `INSERT INTO app_accounts (id, workspace_id, slug, account_index, state, account_label, self_identifiers)
       VALUES (?, ?, ?, ?, 'connected', ?, ?)
       ON CONFLICT DO UPDATE SET
         state = excluded.state, account_label = excluded.account_label, self_identifiers = excluded.self_identifiers
       RETURNING id, account_index AS accountIndex`,
      account.id,
      this.workspaceId,
      this.slug,
      account.accountIndex,
      accountLabel ?? null,
      JSON.stringify(selfIdentifiers),
    );
    return connected ?? account;
  }

  /** A call that was under way as the user disconnected the account does not bring it back. */
  setState(id: string, state: ConnectedAccount['state']): void {
    this.db.run("UPDATE app_accounts SET state = ? WHERE id = ? AND state <> 'disconnected'", state, id);
  }

  setLabel(id: string, label: string | null): void {
    this.db.run('UPDATE app_accounts SET label = ? WHERE id = ?', label, id);
  }

  /**
   * The id and index stay for a later `connect`, while everything that describes the former
   * account is cleared.
   */
  remove(id: string): void {
    this.db.run(
      `UPDATE app_accounts SET state = 'disconnected', label = NULL, account_label = NULL, self_identifiers = '[]'
       WHERE id = ?`,
      id,
    );
  }
}
