/*
 * Builds the handler table for testing, setting up, choosing and signing in to LLM connections.
 * Handlers that take params parse them first, then run the operation and wrap its outcome in ok,
 * so an operation that fails still arrives as an ordinary answer with success false. For setup,
 * default choice and code exchange, the failure reporter is attached only to the operation itself:
 * params that fail to parse reject the call and are neither logged nor recorded here.
 */
import { ok } from '@ostral/contract/envelope';
import type { LlmConnectionSetup, LlmOutcome, LlmRpc } from '@ostral/contract/rpc/llm';
import { exchangeClaudeCode, startClaudeOAuth } from '@ostral/shared/auth/claude-oauth';
import { setDefaultLlmConnection } from '@ostral/shared/config/llm-connections';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { ipcLog } from '@ostral/shared/logging/logger';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { failureMessage } from '../ipc/failure-message';
import type { Handlers } from '../ipc/handlers';
import { adoptConnection } from './adopt-connection';
import { exchangeParams, setupParams, slugParams, testApiParams } from './connection-params';
import type { LlmDeps } from './llm-deps';
import { refused, SUCCEEDED } from './outcome';
import { setupConnection } from './setup-connection';
import { testApiKey } from './test-api-key';
import { testConnection } from './test-connection';

/** Turns what an operation threw into its answer. */
function reportFailure(logLine: string, errorType: string, fallback = 'Unknown error') {
  // Returned as a closure so that it fits straight into catch or then. Because it returns a
  // refusal instead of rethrowing, the promise it is attached to resolves.
  return (error: unknown) => {
    const message = failureMessage(error, fallback);
    ipcLog.error(logLine, message);
    recordError(error, { 'error.type': errorType });
    return refused(message);
  };
}

export function createLlmRpcs(deps: LlmDeps): Handlers<LlmRpc> {
  const setup = (params: LlmConnectionSetup) =>
    setupConnection(params, deps).catch(reportFailure('Failed to setup LLM connection:', 'llm_setup_failed'));

  async function setDefault(slug: string): Promise<LlmOutcome> {
    // An unknown slug stops here, before any connection is adopted or a change is broadcast.
    if (!setDefaultLlmConnection(slug)) return refused('Connection not found');
    ipcLog.info(`Global default LLM connection set to: ${slug}`);
    await adoptConnection(deps, slug);
    deps.broadcastInvalidation('llmConnections');
    return SUCCEEDED;
  }

  // The tokens have to be stored before setup runs, because setup receives only the slug and so
  // writes no credential of its own. Setup catches its own failures, so one that happens there is
  // recorded as llm_setup_failed and not a second time under the exchange's error type.
  async function finishOAuth(code: string, slug: string): Promise<LlmOutcome> {
    const { accessToken, refreshToken, expiresAt } = await exchangeClaudeCode(code);
    await getCredentialManager().setLlmOAuth(slug, { accessToken, refreshToken, expiresAt });
    return setup({ slug });
  }

  return {
    'llm.test': async (params) => ok(await testConnection(slugParams.parse(params).slug, deps.proxyUrl)),
    'llm.testApi': async (params) => ok(await testApiKey(testApiParams.parse(params))),
    'llm.setup': async (params) => ok(await setup(setupParams.parse(params))),
    'llm.setDefault': async (params) => {
      const failed = reportFailure('Failed to set default LLM connection:', 'llm_set_default_failed');
      return ok(await setDefault(slugParams.parse(params).slug).catch(failed));
    },
    'llm.startOAuth': async () => {
      const failed = reportFailure(
        'Failed to start Claude OAuth:',
        'llm_oauth_start_failed',
        'Failed to start OAuth flow',
      );
      return ok(await startClaudeOAuth().then((authUrl) => ({ ...SUCCEEDED, authUrl }), failed));
    },
    'llm.exchangeOAuthCode': async (params) => {
      const { code, slug } = exchangeParams.parse(params);
      const failed = reportFailure(
        'Failed to exchange Claude OAuth code:',
        'llm_oauth_exchange_failed',
        'Failed to exchange OAuth code',
      );
      return ok(await finishOAuth(code, slug).catch(failed));
    },
  };
}
