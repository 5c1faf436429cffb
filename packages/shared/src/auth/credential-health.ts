import type { CredentialHealthStatus } from '@ostral/core/account/credential-health';
import { getDefaultLlmConnection, getLlmConnection } from '../config/llm-connections';
import { getCredentialManager } from '../credentials/manager';

/** The health of the credential store, and whether it holds what the default connection needs. */
export function checkCredentialHealth(): Promise<CredentialHealthStatus> {
  return getCredentialManager().checkHealth(() => {
    const slug = getDefaultLlmConnection();
    return slug ? getLlmConnection(slug) : null;
  });
}
