/*
 * Builds a function that takes a parsed config file and swaps the secrets of one server entry for
 * credential references, leaving the rest of the file to withMcpServer.
 */
import { findMcpServer } from '@ostral/core/local-mcp/mcp-config';
import type { ScrubSecrets } from '@ostral/shared/local-mcp/config/backups';
import { withMcpServer } from '@ostral/shared/local-mcp/config/config-patch';
import {
  buildCustomMcpCredentialReference,
  type CustomMcpTarget,
} from '@ostral/shared/local-mcp/credentials/credential-reference';
import { shouldTreatAsSecret } from '@ostral/shared/local-mcp/credentials/prepare-credentials';
import { mapCredentialValues } from '@ostral/shared/local-mcp/secrets/credential-values';

/** In a backup, puts references where a server's secrets stood: all of them, or only that of one slot. */
export function scrubEntrySecrets(target: CustomMcpTarget, onlySlot?: string): ScrubSecrets {
  return (file) => {
    const entry = findMcpServer(file, target.serverKey);
    if (!entry) return undefined;
    let replaced = false;
    const scrubbed = mapCredentialValues(entry, (location, value) => {
      // With `onlySlot` set to `headers.Authorization`, a value at another location is returned as
      // it stands, even if it is a secret.
      if ((onlySlot && location !== onlySlot) || !shouldTreatAsSecret(location, value)) return value;
      replaced = true;
      return buildCustomMcpCredentialReference(target, location);
    });
    // `undefined` tells the caller that there was nothing to replace, just as for a missing entry.
    return replaced ? withMcpServer(file, target.serverKey, scrubbed) : undefined;
  };
}
