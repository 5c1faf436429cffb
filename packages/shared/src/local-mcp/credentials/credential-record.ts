import { randomBytes } from 'node:crypto';
import type { OAuthDiscoveryState } from '@modelcontextprotocol/sdk/client/auth.js';
import type { OAuthClientInformationMixed } from '@modelcontextprotocol/sdk/shared/auth.js';
import type { StoredCredential } from '../../credentials/types';
import { hashParts, stableJson } from '../config/fingerprint';
import type { CustomMcpCredentialId } from './credential-reference';

/** A stored secret of a server. A plain one has only `value`, `tokenType` and `source`. */
export interface CustomMcpCredential extends StoredCredential {
  tokenType?: string;
  username?: string;
  scope?: string;
  clientId?: string;
  clientSecret?: string;
  oauthClientInformation?: OAuthClientInformationMixed;
  oauthDiscoveryState?: OAuthDiscoveryState;
  /** The authorization server that issued the tokens. */
  issuer?: string;
  /** The origin of the MCP server that the tokens were issued for. They are sent nowhere else. */
  serverOrigin?: string;
}

export interface CredentialLookup {
  id: CustomMcpCredentialId;
  credential: CustomMcpCredential;
}

/** Versions reach the pages, and must not let a guess at the secret be tested. */
const CREDENTIAL_VERSION_SALT = randomBytes(32).toString('hex');

/** Changes whenever the record does. Comparable only within one run of the application. */
export function credentialVersionPart({ id, credential }: CredentialLookup): string {
  // Through JSON first, so that a record in memory and the same record read back agree.
  return hashParts(CREDENTIAL_VERSION_SALT, stableJson(JSON.parse(JSON.stringify({ id, credential }))));
}

export function combineCredentialVersions(parts: readonly string[]): string | undefined {
  return parts.length > 0 ? hashParts(...parts.toSorted()) : undefined;
}

export function isAuthorizationSlot(slot: string): boolean {
  return slot.toLowerCase() === 'headers.authorization';
}

/** The first word of "Basic dXNlcg==", and nothing of a bare token. */
export function schemeOf(authorization: string): string | undefined {
  return /^([A-Za-z][\w-]*)\s+\S/.exec(authorization)?.[1];
}

/** The text that replaces a reference. Only the Authorization header gets its scheme word back. */
export function headerValueForCredential({ id, credential }: CredentialLookup, slot: string): string {
  const { value, tokenType = 'Bearer' } = credential;
  if (!isAuthorizationSlot(slot) || schemeOf(value)) return value;
  if (id.type === 'custom_mcp_basic') return `Basic ${value}`;
  if (id.type !== 'custom_mcp_oauth' && id.type !== 'custom_mcp_bearer') return value;
  return `${tokenType.toLowerCase() === 'bearer' ? 'Bearer' : tokenType} ${value}`;
}
