import type { CredentialStoreIssue } from '@ostral/core/account/credential-health';
import type { CredentialFilter, CredentialId, StoredCredential } from './types';

/** A place where credentials are kept. */
export interface CredentialBackend {
  readonly name: string;
  /** The available backend with the highest priority takes the writes. */
  readonly priority: number;
  isAvailable(): Promise<boolean>;
  get(id: CredentialId): Promise<StoredCredential | null>;
  set(id: CredentialId, credential: StoredCredential): Promise<void>;
  /** True when something was deleted. */
  delete(id: CredentialId): Promise<boolean>;
  list(filter?: CredentialFilter): Promise<CredentialId[]>;
  clear(): Promise<void>;
  checkHealth?(): Promise<CredentialStoreIssue | null>;
}
