/*
 * Turns failures from three sources into findings: an error from a check, credentials that could
 * not be filled in, and the text of a failed tool call. Errors from a check are sorted by class
 * first, then by HTTP status and wording, and last by transport, so the more certain sign wins.
 * The findings can hold raw output, such as what a command wrote to standard error.
 */
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import type { LocalMcpFailureReason, LocalMcpStatusDiagnostic } from '@ostral/core/local-mcp/server-records';
import { extractErrorCode, extractHttpStatus, rootErrorClass } from '@ostral/shared/mcp/error-chain';
import type { ResolveConfigError, ResolveFailure } from '../credentials/resolve-failure';
import { authUrlDiagnostic } from './auth-url-diagnostic';
import {
  LocalMcpCheckAuthElicitationError,
  LocalMcpCheckTimeoutError,
  LocalMcpMissingCommandError,
  LocalMcpResponseTooLargeError,
} from './check-errors';
import type { Finding } from './check-target';

/** Whole words only, the engine's own first: "author not found" and "token limit reached" say nothing about the sign-in. */
const REFUSED_SIGN_IN =
  /\b(?:rejected the authorization header|unauthori[sz]ed|unauthenticated|forbidden|authentication|not (?:authenticated|authori[sz]ed)|auth (?:failed|required|error)|(?:invalid|expired|revoked|missing|bad)[ _](?:(?:access|api|auth|bearer)[ _])?(?:token|credentials?)|(?:token|credentials?) (?:(?:is|are|has|have|was) )?(?:invalid|expired|revoked|missing))\b/i;

const RESOLVE_REASONS: Record<ResolveConfigError, LocalMcpFailureReason> = {
  invalid_config: 'config_invalid',
  malformed_credential_ref: 'config_invalid',
  credential_store_unavailable: 'credential_store_unavailable',
  expired_credential: 'credential_expired',
  missing_credential: 'credential_missing',
  ambiguous_credential: 'credential_missing',
};

function finding(
  status: Finding['status'],
  reason: LocalMcpFailureReason,
  diagnostic: LocalMcpStatusDiagnostic,
): Finding {
  // The reason comes after the spread, so it replaces one that the diagnostic already has.
  return { status, diagnostic: { ...diagnostic, reason } };
}

function remoteReason(error: unknown): LocalMcpFailureReason {
  // A server error is tested first, since an answer such as 503 shows that the network worked.
  // Without a status, the 0 fails the test.
  if ((extractHttpStatus(error) ?? 0) >= 500) return 'http_5xx';
  const isNetworkError =
    extractErrorCode(error) ||
    /fetch failed|econn|timed out|unreachable|network/i.test(toErrorMessage(error));
  return isNetworkError ? 'network' : 'unknown';
}

/** What a failed check means. The texts are not yet redacted. */
export function classifyErrorStatus(error: unknown, config: McpServerConfig, stderr?: string): Finding {
  // The typed errors go before the text tests below, which their own messages could trip: a
  // missing command named "forbidden-mcp" would match "forbidden" and be reported as a wanted
  // sign-in.
  if (error instanceof LocalMcpCheckAuthElicitationError) {
    const { url, message, source } = error.request;
    return finding('needs_auth', 'auth_required', {
      message: 'Server requested browser sign-in.',
      detail: message,
      errorClass: error.name,
      authUrl: authUrlDiagnostic(url, config, { allowExternalAuthServer: source === 'oauth_provider' }),
    });
  }
  if (error instanceof LocalMcpResponseTooLargeError) {
    const detail = `Response limit: ${error.limitBytes} bytes`;
    return finding('unavailable', 'response_too_large', {
      message: 'Remote MCP response was too large.',
      detail,
      errorClass: error.name,
    });
  }
  if (error instanceof LocalMcpMissingCommandError) {
    const message = `Command \`${error.command}\` was not found.`;
    return finding('missing_dependency', 'missing_dependency', {
      message,
      detail: `Searched: ${error.searched}`,
      errorClass: error.name,
    });
  }

  const text = toErrorMessage(error) || 'MCP check failed';
  const httpStatus = extractHttpStatus(error);
  // The detail is the first of these that is not empty: the command's standard error, an error
  // code, the HTTP status. An empty stderr therefore falls through to the next.
  const base = {
    errorClass: rootErrorClass(error),
    detail: stderr || extractErrorCode(error) || (httpStatus ? `HTTP ${httpStatus}` : undefined),
  };
  if (error instanceof LocalMcpCheckTimeoutError) {
    // Rounds up, so 1500 ms reads as 2s and no positive limit shows as 0s.
    const message = `Check timed out after ${Math.ceil(error.timeoutMs / 1000)}s`;
    return finding(config.type === 'stdio' ? 'start_failed' : 'unavailable', 'timeout', { ...base, message });
  }
  if (httpStatus === 401 || httpStatus === 403 || /unauthorized|forbidden|authentication/i.test(text))
    return finding('needs_auth', 'auth_required', { ...base, message: 'Server requested authentication.' });

  // The messages below are fixed, so the error's own text is kept as the detail when nothing
  // better was found.
  const explained = { ...base, detail: base.detail ?? text };
  return config.type === 'stdio'
    ? finding('start_failed', 'process_start_failed', {
        ...explained,
        message: 'Command exited before tools were listed.',
      })
    : finding('unavailable', remoteReason(error), {
        ...explained,
        message: `Could not reach ${new URL(config.url).host}`,
      });
}

export function classifyResolveFailure(
  { error, message, detail, authUrl, credentialVersion }: ResolveFailure,
  config: McpServerConfig,
  unreadableStore: 'needs_auth' | 'unavailable',
): Finding {
  const reason = RESOLVE_REASONS[error];
  // The caller's choice of status applies only to a store that could not be read. Other credential
  // failures ask for a sign-in, and an invalid configuration overrides both below.
  const otherwise = reason === 'credential_store_unavailable' ? unreadableStore : 'needs_auth';
  const diagnostic = {
    message,
    detail,
    ...(authUrl && { authUrl: authUrlDiagnostic(authUrl, config, { allowExternalAuthServer: true }) }),
  };
  return {
    ...finding(reason === 'config_invalid' ? 'config_error' : otherwise, reason, diagnostic),
    credentialVersion,
  };
}

/** What a tool call that failed in a session says about its server. */
export function classifyRuntimeFailure(text: string, config: McpServerConfig): Finding {
  const diagnostic = { message: 'Runtime tool call failed.', detail: text };
  // The sign-in is tested before the transport, so "connection closed: unauthorized" from a
  // command gives needs_auth and not start_failed.
  if (REFUSED_SIGN_IN.test(text)) return finding('needs_auth', 'auth_required', diagnostic);
  if (config.type === 'stdio' && /spawn|enoent|failed to start|connection closed|exited/i.test(text))
    return finding('start_failed', 'process_start_failed', diagnostic);
  if (config.type !== 'stdio' && /fetch failed|econn|timeout|timed out|unreachable|network/i.test(text))
    return finding('unavailable', 'network', diagnostic);
  // Each transport has its own patterns: "request timed out" from a stdio server ends here as
  // degraded, while from a remote one it counts as unavailable.
  return finding('degraded', 'unknown', diagnostic);
}
