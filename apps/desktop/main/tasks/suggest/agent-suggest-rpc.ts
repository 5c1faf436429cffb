/*
 * Answers the `tasks.agentSuggest` call by asking a language model for bulk changes to the task
 * list that the request carries. The handler goes from cheap checks to the costly one: the feature
 * gate, then a connection with credentials and a model, then the params, then a single tool call.
 * The raw tool input becomes plans in two steps, `parseSuggestions` for the shape and
 * `groundSuggestions` for the ids, the latter against the same request that the prompt was built
 * from. Plans are returned, not applied. Setup problems come back as `permission_denied`, failures
 * of the model call as `internal` with a retry hint.
 */
import { fail, type IpcFailure, ok } from '@ostral/contract/envelope';
import type { TasksRpc } from '@ostral/contract/rpc/tasks';
import { isAnthropicProvider } from '@ostral/core/llm-connections/auth-types';
import { todoTaskSchema } from '@ostral/core/tasks/task';
import { getValidClaudeOAuthToken } from '@ostral/shared/auth/claude-token';
import { resolveAnthropicConnectionAuth } from '@ostral/shared/auth/connection-auth';
import { getTasksAlphaEnabled } from '@ostral/shared/config/feature-gates';
import { getDefaultLlmConnection, getLlmConnection } from '@ostral/shared/config/llm-connections';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { resolveConnectionBaseUrl } from '@ostral/shared/llm/connection-base-url';
import { callAnthropicStructuredTool } from '@ostral/shared/llm/structured-tool-call';
import { resolveSuggestionModel } from '@ostral/shared/llm/suggestion-model';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { failureMessage } from '../../ipc/failure-message';
import type { Handlers } from '../../ipc/handlers';
import { TASKS_DISABLED_MESSAGE } from '../resources/gate';
import {
  buildPlannerSystemPrompt,
  buildPlannerUserText,
  PROPOSE_BULK_SUGGESTIONS_TOOL,
} from './planner-prompt';
import { groundSuggestions, parseSuggestions } from './read-suggestions';

/**
 * One cut serves both the log line and the message that goes back to the caller, so a long
 * provider error floods neither.
 */
const MAX_REASON_CHARS = 300;
/**
 * For the two failures of the model call, where another attempt may turn out differently. What
 * `deny` returns has no such hint: it holds until a setting changes.
 */
const RETRY = { kind: 'retry', backoff: true } as const;

const named = z.array(z.object({ id: z.string(), name: z.string() }));
/**
 * The prompt names tasks by number, so `id` is needed here for `groundSuggestions`, which turns
 * the numbers back into ids.
 */
const suggestParams = z.object({
  query: z.string().optional(),
  tasks: todoTaskSchema
    .pick({
      id: true,
      title: true,
      status: true,
      scheduledAt: true,
      projectId: true,
      labelIds: true,
      createdAt: true,
    })
    .array(),
  projects: named,
  labels: named,
});

function deny(message: string): IpcFailure {
  ipcLog.info(`[tasks.agentSuggest] ${message}`);
  return fail('permission_denied', message);
}

/**
 * Stops at the first missing piece, as each step needs the one before: slug, connection,
 * credentials, model. It runs anew for each request, so a changed setting counts from the next one
 * on.
 */
async function resolvePlanner(proxyUrl: string) {
  const slug = getDefaultLlmConnection();
  if (!slug) return deny('No LLM connection configured. Add one in Settings → LLM Connections.');
  const connection = getLlmConnection(slug);
  if (!connection) return deny('Default LLM connection not found.');
  if (!isAnthropicProvider(connection.providerType))
    return deny('Suggestions require an Anthropic-compatible LLM connection.');
  // The token is passed as a function, so it is fetched when the resolver asks for it and not for
  // every connection.
  const auth = await resolveAnthropicConnectionAuth(connection, getCredentialManager(), {
    resolveOauthAccessToken: async () => (await getValidClaudeOAuthToken(slug)).accessToken,
  });
  if (!auth) return deny('LLM connection has no credentials. Re-authenticate in Settings → LLM Connections.');
  const model = resolveSuggestionModel(connection);
  if (!model) return deny('LLM connection has no usable model. Configure a model in Settings.');
  return ok({ slug, auth, model, baseUrl: resolveConnectionBaseUrl(connection, proxyUrl) });
}

export function createTasksAgentSuggestRpcs({ proxyUrl }: { proxyUrl: string }): Handlers<TasksRpc> {
  return {
    'tasks.agentSuggest': async (params) => {
      if (!getTasksAlphaEnabled()) return deny(TASKS_DISABLED_MESSAGE);
      const planner = await resolvePlanner(proxyUrl);
      if (!planner.ok) return planner;
      // Params that do not fit reject here, outside the `try` below, so they are not reported as a
      // failed model call that is worth a retry.
      const request = suggestParams.parse(params);
      // The slug is for the log lines; the rest is spread into the call as it is.
      const { slug, ...target } = planner.data;
      const where = `(slug=${slug}, model=${target.model})`;

      let input: unknown;
      try {
        input = await callAnthropicStructuredTool({
          ...target,
          maxTokens: 4096,
          temperature: 0.5,
          system: buildPlannerSystemPrompt(Intl.DateTimeFormat().resolvedOptions().timeZone),
          tool: PROPOSE_BULK_SUGGESTIONS_TOOL,
          messages: [
            { role: 'user', content: [{ type: 'text', text: buildPlannerUserText(request, new Date()) }] },
          ],
          timeoutMs: 30_000,
        });
      } catch (error) {
        const reason = failureMessage(error, 'unknown').slice(0, MAX_REASON_CHARS);
        ipcLog.warn(`[tasks.agentSuggest] LLM call failed ${where}: ${reason}`);
        return fail('internal', `Suggestion call failed: ${reason}`, RETRY);
      }

      const suggestions = parseSuggestions(input);
      // An empty list is truthy, so an answer with no plans is a success with none. Only an answer
      // without a list of plans reaches the failure below.
      if (suggestions) return ok({ suggestions: groundSuggestions(suggestions, request) });
      ipcLog.warn(`[tasks.agentSuggest] Tool input failed shape parse ${where}`);
      return fail('internal', 'Suggestion model returned an unparseable response', RETRY);
    },
  };
}
