/*
 * Reads and writes the credentials of custom MCP servers through the credential manager. A
 * server's slot can be held under several kinds of id, so storing clears the other kinds and a
 * lookup tries each of them. Finding more than one is reported as ambiguous and not settled by a
 * guess. Deleting and listing secrets both start from listIds, which narrows the manager's list to
 * one server.
 */
import type { CredentialManager } from '@ostral/shared/credentials/manager';
import { type CredentialId, isCustomMcpCredential } from '@ostral/shared/credentials/types';
import {
  type CredentialLookup,
  combineCredentialVersions,
  credentialVersionPart,
} from '@ostral/shared/local-mcp/credentials/credential-record';
import {
  CUSTOM_MCP_LOOKUP_KINDS,
  type CustomMcpTarget,
  customMcpCredentialId,
  OAUTH_SLOT,
  targetScopeId,
} from '@ostral/shared/local-mcp/credentials/credential-reference';
import { wasIssuedFor } from '@ostral/shared/local-mcp/credentials/oauth-tokens';
import { failure } from '@ostral/shared/local-mcp/failure';
import type { ResolveFailure } from './resolve-failure';

/**
 * `ok` without a `lookup` means that nothing usable is stored, which is not a failure here.
 * Callers decide whether they can go on without it.
 */
type LookupResult = { ok: true; lookup?: CredentialLookup } | ResolveFailure;

export interface CustomMcpOAuthCredentialRecord extends CredentialLookup {
  target: CustomMcpTarget;
}

/** The secrets of the user's MCP servers within the encrypted credential store. */
export class CustomMcpCredentialStore {
  /**
   * Called anew for each access, so the store keeps no manager of its own.
   */
  constructor(private readonly manager: () => CredentialManager) {}

  /** Leaves the slot with exactly one kind of record. */
  async storeCredential({ id, credential }: CredentialLookup): Promise<void> {
    // The other kinds are deleted before the new record is set, so the slot does not pass through
    // a state that lookupCredential would call ambiguous.
    for (const kind of CUSTOM_MCP_LOOKUP_KINDS) {
      const type = `custom_mcp_${kind}` as const;
      if (type !== id.type) await this.manager().delete({ ...id, type });
    }
    await this.manager().set(id, credential);
  }

  deleteCredential(id: CredentialId): Promise<boolean> {
    return this.manager().delete(id);
  }

  async deleteCredentialsForTarget(target: CustomMcpTarget): Promise<{ deletedCount: number }> {
    let deletedCount = 0;
    // Counts only the deletions that the manager confirms, so the number can be lower than that of
    // the ids listed.
    for (const id of await this.listIds(target)) if (await this.deleteCredential(id)) deletedCount++;
    return { deletedCount };
  }

  async lookupCredential(target: CustomMcpTarget, slot: string): Promise<LookupResult> {
    const hits: CredentialLookup[] = [];
    for (const kind of CUSTOM_MCP_LOOKUP_KINDS) {
      const id = customMcpCredentialId(target, slot, kind);
      const credential = await this.manager().get(id);
      if (credential) hits.push({ id, credential });
    }
    // A single record with a blank value, such as two spaces, counts as absent. Two records are
    // ambiguous even if one is blank, since the number of hits is tested first.
    if (hits.length <= 1) return { ok: true, lookup: hits.find(({ credential }) => credential.value.trim()) };
    return {
      ...failure(
        'ambiguous_credential',
        'Multiple stored credentials match this MCP slot. Reconnect this MCP to repair credentials.',
      ),
      detail: slot,
      credentialVersion: combineCredentialVersions(hits.map(credentialVersionPart)),
    };
  }

  /** Tokens that were issued for another origin count as absent. */
  async lookupOAuthCredential(target: CustomMcpTarget, serverUrl: string): Promise<LookupResult> {
    // A failed lookup, an ambiguous one included, is passed on unchanged; the origin is compared
    // only when there is a token.
    const found = await this.lookupCredential(target, OAUTH_SLOT);
    return found.ok && found.lookup && !wasIssuedFor(found.lookup.credential, serverUrl)
      ? { ok: true }
      : found;
  }

  async listOAuthCredentials(): Promise<CustomMcpOAuthCredentialRecord[]> {
    const records: CustomMcpOAuthCredentialRecord[] = [];
    for (const listed of await this.manager().list({ type: 'custom_mcp_oauth' })) {
      const { customMcpScope: scope, customMcpScopeId: workspaceId, serverKey, slot } = listed;
      // A target cannot be rebuilt from an id that lacks one of these parts, so such ids are
      // skipped, as are other slots.
      if (slot !== OAUTH_SLOT || !scope || !workspaceId || !serverKey) continue;
      const target = { workspaceId, scope, serverKey };
      const credential = await this.manager().get(listed);
      // The record may have gone since it was listed, or hold a blank token. Neither is returned.
      if (credential?.value.trim())
        records.push({ id: customMcpCredentialId(target, slot, 'oauth'), target, credential });
    }
    return records;
  }

  /** Every secret kept for a server, so that it can be taken out of what the server says. */
  async listSecretValues(target: CustomMcpTarget): Promise<string[]> {
    // Records that vanished in the meantime yield `undefined` for each field, which the filter
    // drops along with unset fields.
    const records = await Promise.all((await this.listIds(target)).map((id) => this.manager().get(id)));
    return records
      .flatMap((record) => [record?.value, record?.refreshToken, record?.idToken, record?.clientSecret])
      .filter((secret) => typeof secret === 'string');
  }

  /** The failure to report when the store does not open. */
  async credentialStoreIssue(): Promise<ResolveFailure<'credential_store_unavailable'> | undefined> {
    const { issues } = await this.manager().checkHealth(() => null);
    // Other kinds of issue do not count as an unreadable store, and resolving goes on.
    const issue = issues.find(({ type }) => type === 'file_corrupted' || type === 'decryption_failed');
    if (!issue) return undefined;
    const message = 'Credential store is unreadable; clear stored credentials and reauthorize this MCP.';
    return { ...failure('credential_store_unavailable', message), detail: issue.type };
  }

  private async listIds(target: CustomMcpTarget): Promise<CredentialId[]> {
    const ids = await this.manager().list({
      customMcpScope: target.scope,
      customMcpScopeId: targetScopeId(target),
    });
    // The manager is asked by scope alone, which other servers share. Without the comparison of
    // keys, deleting one server's credentials would take theirs too.
    return ids.filter(({ type, serverKey }) => isCustomMcpCredential(type) && serverKey === target.serverKey);
  }
}
