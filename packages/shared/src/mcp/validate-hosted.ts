/*
 * Validates a hosted MCP server in two stages. The agent engine is started with that server
 * configured and a prompt that yields no message, and its status is polled until it is no longer
 * pending or the limit is reached. The engine is then aborted, and if it had connected, a separate
 * client lists the tools so that their schemas can be checked. Failures of either stage become a
 * result object, with a typed error where the failure is recognised.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { McpServerStatus, Options, Query, SDKUserMessage } from '@anthropic-ai/claude-agent-sdk';
import { query } from '@ostral/claude-agent-sdk/query';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { getDefaultSummarizationModel } from '@ostral/core/models/model-registry';
import { parseError } from '../agent/errors/parse-error';
import { getDefaultOptions, type SdkRuntimeConfig } from '../agent/launch/default-options';
import { getConfigDir } from '../config/config-dir';
import { redactUrlPreview } from '../local-mcp/secrets/redact-config';
import { debug } from '../logging/debug';
import { QuelmMcpClient } from './client';
import {
  getValidationErrorMessage,
  type McpValidationResult,
  validateToolSchemas,
} from './validation-result';

const SERVER_NAME = 'validation_target';
const PENDING_LIMIT_MS = 10_000;
const PENDING_POLL_MS = 100;

interface HttpMcpValidationConfig {
  mcpUrl: string;
  mcpAccessToken?: string;
  /** Wins over `claudeOAuthToken`. */
  claudeApiKey?: string;
  claudeOAuthToken?: string;
  model?: string;
  runtimeConfig?: SdkRuntimeConfig;
}

interface Endpoint {
  url: string;
  headers?: Record<string, string>;
}

/**
 * Exactly one credential is left when the caller supplies any: the other variable is set to
 * undefined, so that an inherited value cannot compete with it. With neither supplied, the
 * environment is passed on as it is.
 */
function withCredential(
  env: Options['env'],
  { claudeApiKey, claudeOAuthToken }: HttpMcpValidationConfig,
): Options['env'] {
  if (claudeApiKey) return { ...env, ANTHROPIC_API_KEY: claudeApiKey, CLAUDE_CODE_OAUTH_TOKEN: undefined };
  return claudeOAuthToken
    ? { ...env, ANTHROPIC_API_KEY: undefined, CLAUDE_CODE_OAUTH_TOKEN: claudeOAuthToken }
    : env;
}

/** Keeps the engine running without asking the model anything. */
function emptyPrompt(signal: AbortSignal): AsyncIterable<SDKUserMessage> {
  // The first `next()` waits on this promise until the abort, which then ends the iteration. The
  // listener must be in place before the signal fires, as an abort that has already happened would
  // not be heard.
  const ended = new Promise<IteratorResult<SDKUserMessage>>((resolve) =>
    signal.addEventListener('abort', () => resolve({ done: true, value: undefined })),
  );
  return { [Symbol.asyncIterator]: () => ({ next: () => ended }) };
}

/** The engine connects in the background, so its first answer is often "pending". */
async function settledStatus(engine: Query): Promise<McpServerStatus | undefined> {
  // Counts the pauses, not the time that the status calls take. With 100 ms pauses and a limit of
  // 10,000 ms, that is at most 100 pauses and 101 status calls.
  for (let waited = 0; ; waited += PENDING_POLL_MS) {
    const status = (await engine.mcpServerStatus()).find(({ name }) => name === SERVER_NAME);
    // A server missing from the answer also ends the wait, as undefined is not "pending". At the
    // limit the pending status itself is returned and reported as a failure.
    if (status?.status !== 'pending' || waited >= PENDING_LIMIT_MS) return status;
    await sleep(PENDING_POLL_MS);
  }
}

async function checkSchemas(endpoint: Endpoint): Promise<McpValidationResult> {
  const client = new QuelmMcpClient({ transport: 'http', ...endpoint });
  try {
    const tools = await client.listTools();
    debug(`Validating schemas for ${tools.length} tools`);
    return validateToolSchemas(tools);
  } catch (error) {
    debug('WARNING: Could not validate tool schemas:', toErrorMessage(error));
    // The engine has already connected by now, so a failed listing leaves the server valid, but
    // without a `tools` list in the result.
    return { success: true };
  } finally {
    await client.close().catch(() => undefined);
  }
}

async function judge(
  reported: McpServerStatus | undefined,
  endpoint: Endpoint,
): Promise<McpValidationResult> {
  if (!reported)
    return { success: false, error: 'Server not found in status response', errorType: 'unknown' };
  const { status, serverInfo, error } = reported;
  // `serverInfo` is added to a schema failure as well, so the caller can still name the server.
  if (status === 'connected') return { ...(await checkSchemas(endpoint)), serverInfo };
  // "disabled" has no counterpart among the result's error types; the other statuses are passed on
  // under their own names.
  const errorType = status === 'disabled' ? 'unknown' : status;
  return { success: false, errorType, error: getValidationErrorMessage({ error, errorType }) };
}

/** Has the agent engine connect to a hosted server, then checks its tools' schemas. */
export async function validateMcpConnection(config: HttpMcpValidationConfig): Promise<McpValidationResult> {
  const { mcpUrl, mcpAccessToken, model = getDefaultSummarizationModel(), runtimeConfig } = config;
  debug('Validating MCP connection to', redactUrlPreview(mcpUrl));
  // One trailing slash is dropped before "/mcp" is added, so "base" and "base/" both give
  // "base/mcp". The engine and the schema check share this endpoint and its header.
  const endpoint: Endpoint = {
    url: mcpUrl.endsWith('/mcp') ? mcpUrl : `${mcpUrl.replace(/\/$/, '')}/mcp`,
    ...(mcpAccessToken && { headers: { Authorization: `Bearer ${mcpAccessToken}` } }),
  };
  const abortController = new AbortController();
  const defaults = getDefaultOptions({ runtimeConfig });
  const engine = query({
    prompt: emptyPrompt(abortController.signal),
    options: {
      ...defaults,
      env: withCredential(defaults.env, config),
      mcpServers: { [SERVER_NAME]: { type: 'http', ...endpoint } },
      model,
      abortController,
      cwd: getConfigDir(),
      settingSources: [],
    },
  });
  try {
    // The abort runs whether the polling succeeds or fails, and before `judge` opens its own
    // connection. Without the inner `await`, a rejection from `judge` would bypass the catch
    // below.
    return await judge(await settledStatus(engine).finally(() => abortController.abort()), endpoint);
  } catch (error) {
    const typedError = parseError(error);
    if (typedError.code !== 'unknown_error')
      return { success: false, errorType: 'unknown', error: typedError.message, typedError };
    return {
      success: false,
      errorType: 'unknown',
      error: error instanceof Error ? error.message : 'Validation failed',
    };
  }
}
