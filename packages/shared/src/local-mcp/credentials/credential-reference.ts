/*
 * Names the stored secrets of MCP servers in two forms: the id of a record in the credential
 * store, and the reference text that a config file holds. Both are built from the same target and
 * slot, so they agree on scope, scope id, server key and slot. The reference leaves out the kind,
 * so a parsed one does not tell which type of record holds the secret.
 */
import type { LocalMcpScope } from '@ostral/core/local-mcp/inspection';
import type { CredentialId } from '../../credentials/types';
import { isCredentialReference, OSTRAL_CREDENTIAL_REF_PREFIX } from '../secrets/secret-rules';

export const OAUTH_SLOT = 'oauth';
/**
 * The kind type and the id's `type` both derive from this list, so a kind added here widens them
 * too.
 */
export const CUSTOM_MCP_LOOKUP_KINDS = ['oauth', 'bearer', 'apikey', 'basic', 'secret'] as const;
export type CustomMcpCredentialKind = (typeof CUSTOM_MCP_LOOKUP_KINDS)[number];

/** The server that a credential belongs to. Those of a global server are shared by every workspace. */
export interface CustomMcpTarget {
  workspaceId: string;
  scope: LocalMcpScope;
  serverKey: string;
}

export interface CustomMcpCredentialId extends CredentialId {
  type: `custom_mcp_${CustomMcpCredentialKind}`;
  customMcpScope: LocalMcpScope;
  customMcpScopeId: string;
  serverKey: string;
  slot: string;
}

interface CustomMcpCredentialReference {
  scope: LocalMcpScope;
  scopeId: string;
  serverKey: string;
  slot: string;
}

export function targetScopeId({ scope, workspaceId }: CustomMcpTarget): string {
  return scope === 'workspace' ? workspaceId : 'global';
}

export function customMcpCredentialId(
  target: CustomMcpTarget,
  slot: string,
  kind: CustomMcpCredentialKind,
): CustomMcpCredentialId {
  const { scope, workspaceId, serverKey } = target;
  return {
    type: `custom_mcp_${kind}`,
    customMcpScope: scope,
    customMcpScopeId: targetScopeId(target),
    ...(scope === 'workspace' && { workspaceId }),
    serverKey,
    slot,
  };
}

/** The text that stands in "mcp.json" in place of a secret. */
export function buildCustomMcpCredentialReference(target: CustomMcpTarget, slot: string): string {
  // The parser reads the segments in this order. Encoding keeps a slash inside a name from
  // splitting it: the key "a/b" becomes "a%2Fb".
  const segments = [target.scope, targetScopeId(target), target.serverKey, slot];
  return OSTRAL_CREDENTIAL_REF_PREFIX + segments.map(encodeURIComponent).join('/');
}

export function parseCustomMcpCredentialReference(text: string): CustomMcpCredentialReference | undefined {
  if (!isCredentialReference(text)) return undefined;
  try {
    const segments = text.slice(OSTRAL_CREDENTIAL_REF_PREFIX.length).split('/').filter(Boolean);
    // Decoded only after the split, for the same reason. A fifth segment lands in `extra` and
    // rejects the text.
    const [scope, scopeId, serverKey, slot, extra] = segments.map(decodeURIComponent);
    if ((scope !== 'global' && scope !== 'workspace') || !scopeId || !serverKey || !slot || extra)
      return undefined;
    return { scope, scopeId, serverKey, slot };
  } catch {
    // Malformed percent encoding, such as "%zz", makes decoding throw, and counts as no reference.
    return undefined;
  }
}
