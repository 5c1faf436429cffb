import type { CredentialHealthStatus, CredentialStoreIssue } from '@ostral/core/account/credential-health';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { LlmAuthType, LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { debug } from '../logging/debug';
import type { CredentialBackend } from './backend';
import { getCredentialsFile } from './credential-files';
import { SecureStorageBackend } from './secure-storage';
import {
  type CredentialFilter,
  type CredentialId,
  LLM_CREDENTIAL_TYPES,
  type LlmOAuthCredentials,
  type StoredCredential,
} from './types';

/** A token counts as expired this long before its stored expiry. */
export const TOKEN_EXPIRY_BUFFER_MS = 5 * 60_000;

const AUTH_ID: CredentialId = { type: 'auth' };

type ConnectionSummary = Pick<LlmConnection, 'slug' | 'name' | 'authType'>;

/** The one way to the application's secrets. A broken store reads as empty; a failed change throws. */
export class CredentialManager {
  private backends: CredentialBackend[] = [];
  private initialization: Promise<void> | undefined;
  private readonly loggedTypes = new Set<string>();

  constructor(private readonly createBackends: () => CredentialBackend[]) {}

  initialize(): Promise<void> {
    this.initialization ??= this.selectBackends().catch((error) => {
      this.initialization = undefined;
      throw error;
    });
    return this.initialization;
  }

  getActiveBackendName(): string | null {
    return this.backends[0]?.name ?? null;
  }

  async get(id: CredentialId): Promise<StoredCredential | null> {
    await this.initialize();
    for (const backend of this.backends) {
      try {
        const credential = await backend.get(id);
        if (!credential) continue;
        const found = `${id.type} in ${backend.name}`;
        if (!this.loggedTypes.has(found)) debug(`[CredentialManager] Found ${found}`);
        this.loggedTypes.add(found);
        return credential;
      } catch (error) {
        debug(`[CredentialManager] Error reading from ${backend.name}:`, error);
      }
    }
    return null;
  }

  async set(id: CredentialId, credential: StoredCredential): Promise<void> {
    await this.initialize();
    const [backend] = this.backends;
    if (!backend) throw new Error('No writable credential backend available');
    await backend.set(id, credential);
    debug(`[CredentialManager] Saved ${id.type} to ${backend.name}`);
  }

  async delete(id: CredentialId): Promise<boolean> {
    let deleted = false;
    await this.changeEveryBackend('deleting from', async (backend) => {
      if (!(await backend.delete(id))) return;
      deleted = true;
      debug(`[CredentialManager] Deleted ${id.type} from ${backend.name}`);
    });
    return deleted;
  }

  async list(filter?: CredentialFilter): Promise<CredentialId[]> {
    await this.initialize();
    const ids = new Map<string, CredentialId>();
    for (const backend of this.backends) {
      try {
        for (const id of await backend.list(filter)) ids.set(JSON.stringify(id), id);
      } catch (error) {
        debug(`[CredentialManager] Error listing from ${backend.name}:`, error);
      }
    }
    return [...ids.values()];
  }

  async deleteWorkspaceCredentials(workspaceId: string): Promise<void> {
    // An empty filter value matches every credential.
    if (!workspaceId) return;
    for (const id of await this.list({ workspaceId })) await this.delete(id);
  }

  resetStore(): Promise<void> {
    return this.changeEveryBackend('clearing', async (backend) => {
      await backend.clear();
      debug(`[CredentialManager] Cleared backend: ${backend.name}`);
    });
  }

  async getLlmApiKey(connectionSlug: string): Promise<string | null> {
    return (await this.get({ type: 'llm_api_key', connectionSlug }))?.value || null;
  }

  setLlmApiKey(connectionSlug: string, apiKey: string): Promise<void> {
    return this.set({ type: 'llm_api_key', connectionSlug }, { value: apiKey });
  }

  async getLlmOAuth(connectionSlug: string): Promise<LlmOAuthCredentials | null> {
    const stored = await this.get({ type: 'llm_oauth', connectionSlug });
    if (!stored) return null;
    const { value, refreshToken, expiresAt, idToken } = stored;
    return { accessToken: value, refreshToken, expiresAt, idToken };
  }

  setLlmOAuth(connectionSlug: string, tokens: LlmOAuthCredentials): Promise<void> {
    const { accessToken, refreshToken, expiresAt, idToken } = tokens;
    return this.set(
      { type: 'llm_oauth', connectionSlug },
      { value: accessToken, refreshToken, expiresAt, idToken },
    );
  }

  async deleteLlmCredentials(connectionSlug: string): Promise<void> {
    for (const type of LLM_CREDENTIAL_TYPES) await this.delete({ type, connectionSlug });
  }

  async hasLlmCredentials(connectionSlug: string, authType: LlmAuthType): Promise<boolean> {
    switch (authType) {
      case 'none':
      case 'environment':
        return true;
      case 'api_key':
      case 'api_key_with_endpoint':
      case 'bearer_token':
        return this.hasLlmApiKeyCredential(connectionSlug);
      case 'oauth':
        return this.hasLlmOAuthCredential(connectionSlug);
      case 'managed':
        return (await this.getAuth()) !== null;
      default:
        return false;
    }
  }

  async hasLlmApiKeyCredential(connectionSlug: string): Promise<boolean> {
    return (await this.getLlmApiKey(connectionSlug)) !== null;
  }

  async hasLlmOAuthCredential(connectionSlug: string): Promise<boolean> {
    const stored = await this.get({ type: 'llm_oauth', connectionSlug });
    return stored !== null && (Boolean(stored.refreshToken) || !this.isExpired(stored));
  }

  isExpired({ expiresAt, refreshToken }: StoredCredential): boolean {
    if (expiresAt !== undefined) return Date.now() > expiresAt - TOKEN_EXPIRY_BUFFER_MS;
    if (!refreshToken) return false;
    debug('[CredentialManager] OAuth token missing expiresAt - treating as expired');
    return true;
  }

  getAuth(): Promise<StoredCredential | null> {
    return this.get(AUTH_ID);
  }

  setAuth(credential: StoredCredential): Promise<void> {
    return this.set(AUTH_ID, credential);
  }

  async deleteAuth(): Promise<void> {
    await this.delete(AUTH_ID);
  }

  /**
   * Reports a store that does not open, then a default connection without credentials. The caller supplies
   * that connection, because the configuration depends on this manager.
   */
  async checkHealth(readDefaultConnection: () => ConnectionSummary | null): Promise<CredentialHealthStatus> {
    const issues = await this.findStoreIssues();
    if (issues.length > 0) return { healthy: false, issues };
    try {
      const connection = readDefaultConnection();
      if (connection && !(await this.hasLlmCredentials(connection.slug, connection.authType))) {
        const message = `No credentials found for default connection "${connection.name}".`;
        issues.push({ type: 'no_default_credentials', message });
      }
    } catch {
      debug('[CredentialManager] Skipping default connection check - config not available');
    }
    return { healthy: issues.length === 0, issues };
  }

  private async findStoreIssues(): Promise<CredentialStoreIssue[]> {
    try {
      await this.initialize();
      const issues = await Promise.all(this.backends.map((backend) => backend.checkHealth?.()));
      return issues.flatMap((issue) => issue ?? []);
    } catch (error) {
      return [classifyStoreError(toErrorMessage(error))];
    }
  }

  private async selectBackends(): Promise<void> {
    const available: CredentialBackend[] = [];
    for (const backend of this.createBackends()) {
      if (!(await backend.isAvailable())) continue;
      debug(`[CredentialManager] Backend available: ${backend.name} (priority ${backend.priority})`);
      available.push(backend);
    }
    this.backends = available.sort((a, b) => b.priority - a.priority);
    const name = this.getActiveBackendName();
    debug(
      name
        ? `[CredentialManager] Using backend: ${name}`
        : '[CredentialManager] WARNING: No backend available.',
    );
  }

  /** One failing backend does not stop the others, but the caller learns that a secret may remain. */
  private async changeEveryBackend(
    doing: string,
    change: (backend: CredentialBackend) => Promise<void>,
  ): Promise<void> {
    await this.initialize();
    const failures: unknown[] = [];
    for (const backend of this.backends) {
      await change(backend).catch((error) => {
        debug(`[CredentialManager] Error ${doing} ${backend.name}:`, error);
        failures.push(error);
      });
    }
    if (failures.length > 0) throw failures[0];
  }
}

function classifyStoreError(error: string): CredentialStoreIssue {
  if (/decrypt|cipher|authentication tag/i.test(error)) {
    return {
      type: 'decryption_failed',
      message: 'Credentials from another machine detected. Please re-authenticate.',
      error,
    };
  }
  const message = /json|parse|unexpected/i.test(error)
    ? 'Credential file is corrupted. Please re-authenticate.'
    : 'Failed to read credentials. Please re-authenticate.';
  return { type: 'file_corrupted', message, error };
}

let instance: { file: string; manager: CredentialManager } | undefined;

/** The process-wide manager of the current configuration folder. */
export function getCredentialManager(): CredentialManager {
  const file = getCredentialsFile();
  if (instance?.file !== file) {
    instance = { file, manager: new CredentialManager(() => [new SecureStorageBackend(file)]) };
  }
  return instance.manager;
}
