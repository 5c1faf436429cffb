/*
 * Finds a likely cause for a failed run by putting the error text, the endpoint and the credential
 * through their checks. The endpoint and the credential are checked at the same time, but the
 * results are lined up in a fixed order. A recognised error text therefore outranks an unreachable
 * endpoint, which outranks a bad key, however fast each check was. Every result adds its line to
 * the details, whether it passed or not.
 */
import { withDeadline } from '@ostral/core/async/with-deadline';
import { authTypeToCredentialStorageType } from '@ostral/core/llm-connections/auth-types';
import type { LlmAuthType } from '@ostral/core/llm-connections/llm-connection';
import { truncate } from '@ostral/core/text/truncate';
import { getDefaultLlmConnection } from '../../config/llm-connections';
import type { Diagnosis } from '../errors/stream-failure';
import {
  checkApiAvailability,
  checkApiKey,
  checkManagedCredential,
  checkOAuthToken,
  checkRawError,
  type DiagnosticCheckResult,
} from './checks';

/** The agent that failed. */
interface DiagnosedAgent {
  authType?: LlmAuthType;
  /** Absent for an agent that runs on the default connection. */
  connectionSlug?: string;
  envOverrides?: Record<string, string>;
}

const CHECK_TIMEOUT_MS = 5000;

const NO_CAUSE_FOUND = {
  code: 'service_unavailable',
  title: 'Service Unavailable',
  message: 'The AI service is experiencing issues. All credentials appear valid. Try again in a moment.',
} as const;

/**
 * An overrun becomes a line without a cause, so slowness alone is never blamed here. The check
 * itself is not cancelled, only no longer waited for.
 */
async function bounded(check: Promise<DiagnosticCheckResult>): Promise<DiagnosticCheckResult> {
  return (await withDeadline(check, CHECK_TIMEOUT_MS)) ?? { detail: '? Check: Timeout' };
}

async function checkCredential({
  authType,
  connectionSlug,
  envOverrides,
}: DiagnosedAgent): Promise<DiagnosticCheckResult[]> {
  // A managed agent has its token in its environment overrides, so no credential store is asked.
  if (authType === 'managed') return [checkManagedCredential(Boolean(envOverrides?.ANTHROPIC_AUTH_TOKEN))];
  const secret = authType && authTypeToCredentialStorageType(authType);
  // An auth type without a stored secret adds no line at all, rather than a failed one.
  if (!secret) return [];
  const check = secret === 'api_key' ? checkApiKey : checkOAuthToken;
  return [await bounded(check(connectionSlug ?? getDefaultLlmConnection()))];
}

/** Looks for the cause of an engine exit that explains nothing itself. The first failed check names it. */
export async function runErrorDiagnostics(rawError: string, agent: DiagnosedAgent): Promise<Diagnosis> {
  const [availability, credential] = await Promise.all([
    bounded(checkApiAvailability(agent.envOverrides?.ANTHROPIC_BASE_URL)),
    checkCredential(agent),
  ]);
  const results = [checkRawError(rawError), availability, ...credential];
  const cause = results.find((result) => result.cause)?.cause ?? NO_CAUSE_FOUND;
  return {
    ...cause,
    details: [...results.map(({ detail }) => detail), `Raw error: ${truncate(rawError, 200, '...')}`],
  };
}
