import { createHash } from 'node:crypto';
import type {
  LlmAuthType,
  LlmConnection,
  LlmProviderType,
} from '@ostral/core/llm-connections/llm-connection';
import type { CredentialResolution } from '../../auth/auth-provider';

const DEFAULT_MIN_CREDENTIAL_VALIDITY_MS = 7 * 24 * 60 * 60_000;
const DEFAULT_OPAQUE_RENEWABLE_CREDENTIAL_TTL_MS = 30 * 60_000;
const FINGERPRINT_LENGTH = 24;

const OVERRIDE_PRECEDENCE = ['ANTHROPIC_AUTH_TOKEN', 'CLAUDE_CODE_OAUTH_TOKEN', 'ANTHROPIC_API_KEY'];
const AMBIENT_PRECEDENCE = ['CLAUDE_CODE_OAUTH_TOKEN', 'ANTHROPIC_AUTH_TOKEN', 'ANTHROPIC_API_KEY'];

/** The credential state that an agent was launched with. It holds no secret, and is never written to disk. */
export interface AgentCredentialSnapshot {
  connectionSlug?: string;
  authType?: LlmAuthType;
  providerType?: LlmProviderType;
  renewable: boolean;
  hasCredentialMaterial: boolean;
  fingerprint: string;
  resolvedAt: number;
  /** Known only of a managed credential. */
  expiresAt?: number;
}

interface SnapshotInput {
  connection: LlmConnection | null;
  envOverrides: Record<string, string>;
  managedAuthResult?: CredentialResolution;
  now?: number;
}

interface FreshnessOptions {
  now?: number;
  minValidityMs?: number;
  opaqueCredentialTtlMs?: number;
}

function findCredentialMaterial(overrides: Record<string, string>): string {
  // An empty override hides the ambient value from the engine, so that value is not its credential.
  const ambient = AMBIENT_PRECEDENCE.filter((name) => !(name in overrides)).map((name) => process.env[name]);
  return [...OVERRIDE_PRECEDENCE.map((name) => overrides[name]), ...ambient].find(Boolean) ?? '';
}

export function buildAgentCredentialSnapshot({
  connection,
  envOverrides,
  managedAuthResult,
  now = Date.now(),
}: SnapshotInput): AgentCredentialSnapshot {
  const { slug, authType, providerType } = connection ?? {};
  const material = findCredentialMaterial(envOverrides);
  const identity = [slug ?? 'none', authType ?? 'none', providerType ?? 'none', material].join('\0');
  return {
    connectionSlug: slug,
    authType,
    providerType,
    renewable: authType === 'managed' || authType === 'oauth',
    hasCredentialMaterial: material !== '',
    fingerprint: createHash('sha256').update(identity).digest('hex').slice(0, FINGERPRINT_LENGTH),
    resolvedAt: now,
    ...(managedAuthResult?.type === 'resolved' && { expiresAt: managedAuthResult.expiresAt }),
  };
}

function isAgentCredentialSnapshotFresh(
  snapshot: AgentCredentialSnapshot | undefined,
  {
    now = Date.now(),
    minValidityMs = DEFAULT_MIN_CREDENTIAL_VALIDITY_MS,
    opaqueCredentialTtlMs = DEFAULT_OPAQUE_RENEWABLE_CREDENTIAL_TTL_MS,
  }: FreshnessOptions,
): boolean {
  if (!snapshot) return false;
  if (!snapshot.renewable) return true;
  if (!snapshot.hasCredentialMaterial) return false;
  return snapshot.expiresAt === undefined
    ? snapshot.resolvedAt + opaqueCredentialTtlMs > now
    : snapshot.expiresAt - now > minValidityMs;
}

/** A running engine keeps the credential it started with, so one that may run out calls for a new agent. */
export function shouldRefreshAgentCredentialsForSend(
  snapshot: AgentCredentialSnapshot | undefined,
  options: FreshnessOptions = {},
): boolean {
  return !isAgentCredentialSnapshotFresh(snapshot, options);
}
