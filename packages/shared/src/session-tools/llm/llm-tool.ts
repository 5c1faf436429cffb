/*
 * Offers the agent a tool that hands a subtask to a model and returns the answer as text. A call
 * passes through checks of its options, the choice of connection and model, the loading of files
 * and finally the request. With a key the request goes straight to the API; otherwise the queryFn
 * of the session carries it, with fewer features. The cheap checks come first, so a call that
 * cannot work is refused before its files are read.
 */
import { tool } from '@ostral/claude-agent-sdk/tools';
import { createLimit } from '@ostral/core/async/limit';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { resolveAnthropicConnectionAuth } from '../../auth/connection-auth';
import { getDefaultLlmConnection, getLlmConnection } from '../../config/llm-connections';
import { getCredentialManager } from '../../credentials/manager';
import { createAnthropicClient } from '../../llm/anthropic-client';
import { callSignal } from '../call-signal';
import { findInputFile } from '../find-input-file';
import { getSessionScopedToolCallbacks } from '../session-scoped-tool-callbacks';
import type { SessionToolFamily, SessionToolScope } from '../tool-family';
import { errorResult, textResult } from '../tool-result';
import { isImageAttachment, loadAttachments } from './attachments';
import {
  assertCompatibleOptions,
  type LlmAttachment,
  LlmCallError,
  type LlmInput,
  llmInputSchema,
  resolveModel,
} from './llm-input';
import { OUTPUT_FORMATS } from './output-formats';
import { askWithApiKey, askWithQueryFn, type Subtask } from './subtask-paths';

/**
 * Connections of other types are never opened with a client here and depend on the queryFn.
 */
const KEYED_AUTH_TYPES: LlmConnection['authType'][] = ['api_key', 'api_key_with_endpoint', 'bearer_token'];

/** Only then does the engine run several calls of one reply at once, and it would run any number. */
const READ_ONLY = { annotations: { readOnlyHint: true } };
/** Without an API key each has an engine process of its own, of some 150 MB. */
const limitCalls = createLimit(6);

const DESCRIPTION = `Invoke a secondary LLM for focused subtasks. Use for:
- Cost optimization: use a smaller model for simple tasks (summarization, classification)
- Structured output: JSON schema compliance (guaranteed with API key, prompt-based with OAuth)
- Extended thinking: deep reasoning for specific subtasks (API key only)
- Parallel processing: call multiple times in one message - all run simultaneously
- Context isolation: process content without polluting main context

Pass file paths via 'attachments' - the tool loads content automatically.
For large files (>2000 lines), use {path, startLine, endLine} to select a portion.

Features depend on authentication:
- API key: Full features including structured output (tool_choice), extended thinking, and images
- OAuth, or the connection that Ostral manages: Basic features — structured output via prompt instructions, no thinking, text files only`;

/**
 * Gives nothing when the connection has no suitable type or when no credentials are found for it.
 * The caller then tries the queryFn instead of failing.
 */
async function openWithKey(connection: LlmConnection | null) {
  if (!connection || !KEYED_AUTH_TYPES.includes(connection.authType)) return undefined;
  const auth = await resolveAnthropicConnectionAuth(connection, getCredentialManager());
  return auth && createAnthropicClient(auth, connection.baseUrl);
}

/**
 * Refuses what the path without a key can't carry. It judges images by their extension, so it can
 * run before the files are located.
 */
function assertNeedsNoApiKey({ thinking, attachments = [] }: LlmInput): void {
  if (thinking) {
    throw new LlmCallError(
      'Extended thinking requires an Anthropic API key.\n',
      'OAuth and the connection that Ostral manages support basic call_llm features but not extended thinking.\n\nOptions:',
      '1. Have the user start a chat on a connection with an API key, which they can add in Settings',
      '2. Remove thinking=true to use basic mode',
    );
  }
  if (attachments.some(isImageAttachment)) {
    throw new LlmCallError(
      'Image attachments require an Anthropic API key.\n',
      'OAuth and the connection that Ostral manages only support text file attachments.\n\nOptions:',
      '1. Have the user start a chat on a connection with an API key, which they can add in Settings',
      '2. Remove image attachments and describe the image content in the prompt',
    );
  }
}

/** Always the session's own connection, by which the user has chosen who reads their files, and who pays. */
async function choosePath(
  sessionId: string,
  input: LlmInput,
): Promise<{ model: string; ask(subtask: Subtask): Promise<string> }> {
  // The connection chosen for the session goes before the default one, which counts only when the
  // session names none.
  const { queryFn, connectionSlug } = getSessionScopedToolCallbacks(sessionId) ?? {};
  const connection = getLlmConnection(connectionSlug ?? getDefaultLlmConnection() ?? '');
  const client = await openWithKey(connection);
  // Resolved before the path is settled, so an unknown model, or thinking on Haiku, is reported
  // even where authentication is lacking as well.
  const model = resolveModel(input, connection);
  if (client) return { model, ask: (subtask) => askWithApiKey(client, subtask) };
  if (!queryFn) {
    throw new LlmCallError(
      'No authentication configured for call_llm.\n\nConfigure one of:',
      '1. Anthropic API key in settings (full features)',
      '2. Sign in with your AI provider (basic features via OAuth)',
    );
  }
  assertNeedsNoApiKey(input);
  return { model, ask: (subtask) => askWithQueryFn(queryFn, subtask) };
}

type Scope = Pick<SessionToolScope, 'sessionId' | 'workspaceRootPath'>;

/**
 * Keeps the form of the attachment, so a line range survives the change of path. If the search
 * yields no path, the name stays as it was written, and the loading step then reports on it.
 */
async function locate(scope: Scope, attachment: LlmAttachment): Promise<LlmAttachment> {
  const named = typeof attachment === 'string' ? attachment : attachment.path;
  const { path = named } = await findInputFile(scope, named);
  return typeof attachment === 'string' ? path : { ...attachment, path };
}

async function callLlm(scope: Scope, input: LlmInput, signal: AbortSignal): Promise<string> {
  const { sessionId } = scope;
  assertCompatibleOptions(input);
  // Has to come before the files are loaded: here images and thinking are refused for a session
  // without a key.
  const { model, ask } = await choosePath(sessionId, input);
  // The paths are looked up side by side, but Promise.all keeps their order, which the numbers in
  // error messages and the order of the blocks depend on.
  const attached = await loadAttachments(
    await Promise.all((input.attachments ?? []).map((attachment) => locate(scope, attachment))),
  );
  // The two sources can't both be set by now, since assertCompatibleOptions has refused that. With
  // neither, the schema is undefined and the answer is free text.
  const schema = input.outputSchema ?? (input.outputFormat && OUTPUT_FORMATS[input.outputFormat]);
  // A place is taken for the request alone, after the files are loaded. The limit belongs to the
  // module, so sessions in the same process share its six places, with a key or without; a seventh
  // call waits. The prompt goes last, after the files it speaks of.
  return limitCalls(() =>
    ask({
      sessionId,
      input,
      model,
      schema,
      signal,
      blocks: [...attached, { type: 'text', text: input.prompt }],
    }),
  );
}

/**
 * An LlmCallError becomes an error result, because its text tells the agent how to mend the call.
 * Other errors are thrown on, since they are not known to be of that kind. The scope is bound when
 * the tools are created, so each session's tool works with its own connection and folder.
 */
export const llmTool: SessionToolFamily = {
  createTools: (scope) => [
    tool(
      'call_llm',
      DESCRIPTION,
      llmInputSchema.shape,
      async (input, extra) => {
        try {
          // An empty answer would leave the agent without a sign that the call went through, so a
          // fixed sentence takes its place.
          return textResult(
            (await callLlm(scope, input, callSignal(extra))) || '(Model returned empty response)',
          );
        } catch (error) {
          if (error instanceof LlmCallError) return errorResult(`Error: ${error.message}`);
          throw error;
        }
      },
      READ_ONLY,
    ),
  ],
};
