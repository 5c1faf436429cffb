import { findMcpServer } from '@ostral/core/local-mcp/mcp-config';
import type { ScrubSecrets } from '@ostral/shared/local-mcp/config/backups';
import { withMcpServer } from '@ostral/shared/local-mcp/config/config-patch';
import {
  type PendingCustomMcpCredential,
  shouldTreatAsSecret,
} from '@ostral/shared/local-mcp/credentials/prepare-credentials';
import { mapCredentialValues } from '@ostral/shared/local-mcp/secrets/credential-values';

/** In a backup, puts the references of the secrets that moved to the store in the places where they stood. */
export function scrubMovedSecrets(key: string, moved: readonly PendingCustomMcpCredential[]): ScrubSecrets {
  return (file) => {
    const entry = findMcpServer(file, key);
    if (!entry) return undefined;
    let replaced = false;
    const scrubbed = mapCredentialValues(entry, (location, value) => {
      const pending = moved.find((candidate) => candidate.location === location);
      if (!pending || !shouldTreatAsSecret(location, value)) return value;
      replaced = true;
      return pending.reference;
    });
    return replaced ? withMcpServer(file, key, scrubbed) : undefined;
  };
}
