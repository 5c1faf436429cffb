/*
 * Types the failures of resolving a server's config; the type parameter narrows a result to one
 * code, as in credentialStoreIssue.
 */
import type { Failure } from '@ostral/shared/local-mcp/failure';

export type ResolveConfigError =
  | 'invalid_config'
  | 'credential_store_unavailable'
  | 'malformed_credential_ref'
  | 'ambiguous_credential'
  | 'missing_credential'
  | 'expired_credential';

export interface ResolveFailure<Code extends ResolveConfigError = ResolveConfigError> extends Failure<Code> {
  detail?: string;
  credentialVersion?: string;
  authUrl?: string;
}
