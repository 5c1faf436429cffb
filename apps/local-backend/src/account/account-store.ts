import { randomUUID } from 'node:crypto';
import { notFound } from '../http/api-error';
import type { Database } from '../storage/database';
import type { Vault } from '../storage/vault';

/** The one user of a local backend. */
export interface Account {
  id: string;
  orgId: string;
  name: string;
  email: string;
  createdAt: string;
}

export interface ModelAccess {
  /** Without a trailing slash. */
  baseUrl: string;
  apiKey: string;
}

export class AccountStore {
  constructor(
    private readonly db: Database,
    private readonly vault: Vault,
  ) {}

  find(): Account | undefined {
    return this.db.get('SELECT id, org_id AS orgId, name, email, created_at AS createdAt FROM account');
  }

  /** For routes behind the token check, where the account is known to exist. */
  owner(): Account {
    const account = this.find();
    if (!account) throw notFound('The account');
    return account;
  }

  /** Creates the account at the first sign-in and renames it at later ones. */
  save(name: string): Account {
    const email = localAddressOf(name);
    if (this.db.run('UPDATE account SET name = ?, email = ?', name, email) === 0) {
      this.db.run(
        'INSERT INTO account (id, org_id, name, email, created_at) VALUES (?, ?, ?, ?, ?)',
        randomUUID(),
        randomUUID(),
        name,
        email,
        new Date().toISOString(),
      );
    }
    return this.owner();
  }

  modelAccess(): ModelAccess | undefined {
    const row = this.db.get<{ baseUrl: string; sealedKey: Uint8Array }>(
      'SELECT model_base_url AS baseUrl, model_key AS sealedKey FROM account WHERE model_key IS NOT NULL',
    );
    const apiKey = row && this.vault.unseal(row.sealedKey);
    return row && apiKey ? { baseUrl: row.baseUrl, apiKey } : undefined;
  }

  setModelAccess({ baseUrl, apiKey }: ModelAccess): void {
    this.db.run('UPDATE account SET model_base_url = ?, model_key = ?', baseUrl, this.vault.seal(apiKey));
  }
}

/** The app knows its user by an e-mail address. This one is under a name that no mail can reach. */
function localAddressOf(name: string): string {
  const words = name
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .match(/[a-z0-9]+/g);
  return `${words?.join('.') ?? 'owner'}@ostral.localhost`;
}
