import {
  type CredentialId,
  isCustomMcpCredential,
  isLlmCredential,
  isSourceCredential,
  isValidCredentialType,
} from './types';

const CREDENTIAL_DELIMITER = '::';

function addressParts(id: CredentialId): (string | undefined)[] {
  if (isLlmCredential(id.type)) return [id.connectionSlug];
  if (isSourceCredential(id.type)) return [id.workspaceId, id.sourceId];
  if (isCustomMcpCredential(id.type)) return [id.customMcpScope, id.customMcpScopeId, id.serverKey, id.slot];
  return ['global'];
}

/** The key under which a credential is filed. Parts are not escaped. */
export function credentialIdToAccount(id: CredentialId): string {
  const parts = addressParts(id);
  return [id.type, ...(parts.every(Boolean) ? parts : ['global'])].join(CREDENTIAL_DELIMITER);
}

export function accountToCredentialId(account: string): CredentialId | null {
  const [type, ...parts] = account.split(CREDENTIAL_DELIMITER);
  if (!type || !isValidCredentialType(type)) return null;
  if (isLlmCredential(type) && parts.length === 1) return { type, connectionSlug: parts[0] };
  if (isSourceCredential(type) && parts.length === 2)
    return { type, workspaceId: parts[0], sourceId: parts[1] };
  if (isCustomMcpCredential(type) && parts.length === 4) {
    const [scope, scopeId, serverKey, slot] = parts;
    if ((scope !== 'global' && scope !== 'workspace') || !scopeId || !serverKey || !slot) return null;
    return {
      type,
      customMcpScope: scope,
      customMcpScopeId: scopeId,
      ...(scope === 'workspace' && { workspaceId: scopeId }),
      serverKey,
      slot,
    };
  }
  return parts.length === 1 && parts[0] === 'global' ? { type } : null;
}
