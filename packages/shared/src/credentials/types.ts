export const LLM_CREDENTIAL_TYPES = ['llm_api_key', 'llm_oauth', 'llm_iam', 'llm_service_account'] as const;
const SOURCE_CREDENTIAL_TYPES = ['source_oauth', 'source_bearer', 'source_apikey', 'source_basic'] as const;
const CUSTOM_MCP_CREDENTIAL_TYPES = [
  'custom_mcp_oauth',
  'custom_mcp_bearer',
  'custom_mcp_apikey',
  'custom_mcp_basic',
  'custom_mcp_secret',
] as const;
const VALID_CREDENTIAL_TYPES = [
  ...LLM_CREDENTIAL_TYPES,
  ...SOURCE_CREDENTIAL_TYPES,
  ...CUSTOM_MCP_CREDENTIAL_TYPES,
  'vapi_api_key',
  'auth',
] as const;

export type CredentialType = (typeof VALID_CREDENTIAL_TYPES)[number];

function memberOf<Member extends string>(list: readonly Member[]) {
  return (text: string): text is Member => list.some((member) => member === text);
}

export const isValidCredentialType = memberOf(VALID_CREDENTIAL_TYPES);
export const isLlmCredential = memberOf(LLM_CREDENTIAL_TYPES);
export const isSourceCredential = memberOf(SOURCE_CREDENTIAL_TYPES);
export const isCustomMcpCredential = memberOf(CUSTOM_MCP_CREDENTIAL_TYPES);

/** The address of one secret. Which fields count depends on the family of `type`. */
export interface CredentialId {
  type: CredentialType;
  connectionSlug?: string;
  /** Also set for custom MCP secrets of workspace scope, so that a listing by workspace finds them. */
  workspaceId?: string;
  sourceId?: string;
  customMcpScope?: 'global' | 'workspace';
  customMcpScopeId?: string;
  serverKey?: string;
  slot?: string;
}

export type CredentialFilter = Partial<Omit<CredentialId, 'connectionSlug'>>;

export interface StoredCredential {
  /** The primary secret. */
  value: string;
  refreshToken?: string;
  /** Milliseconds since the epoch. */
  expiresAt?: number;
  idToken?: string;
  userEmail?: string;
  /** Further fields, such as an MCP client registration, are stored and returned unchanged. */
  [field: string]: unknown;
}

/** The decrypted content of the credential file. */
export interface CredentialStore {
  version: 1;
  credentials: Record<string, StoredCredential>;
  metadata: { createdAt: number; updatedAt: number };
}

export interface LlmOAuthCredentials {
  accessToken: string;
  refreshToken?: string;
  expiresAt?: number;
  idToken?: string;
}
