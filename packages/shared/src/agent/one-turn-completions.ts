import type { Options, SDKMessage } from '@anthropic-ai/claude-agent-sdk';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { acceptsTemperature } from '@ostral/core/models/model-family';
import { getDefaultSummarizationModel } from '@ostral/core/models/model-registry';
import { handleLargeResponse, type LargeResponseResult } from '../large-responses/handle-large-response';
import type { LargeResponseContext } from '../large-responses/summarization-prompt';
import type { LlmQueryRequest, LlmQueryResult } from '../llm/llm-query-request';
import { debug } from '../logging/debug';
import { buildRegenerateTitlePrompt, buildTitlePrompt, validateTitle } from '../titles/title-prompts';
import type { BackendConfig } from './backend-config';
import { getDefaultOptions } from './launch/default-options';
import { resolveClaudeSdkModelForRuntime, resolveRuntimeModelId } from './launch/sdk-model';

const PLAIN_REPLY_PROMPT = 'Reply with ONLY the requested text. No explanation.';

interface CompletionDeps {
  config: Pick<BackendConfig, 'workspace' | 'miniModel' | 'authType' | 'envOverrides' | 'runtimeConfig'>;
  startQuery(prompt: string, options: Options): AsyncIterable<SDKMessage>;
  debug(message: string): void;
}

async function readReply(messages: AsyncIterable<SDKMessage>): Promise<LlmQueryResult> {
  const reply: LlmQueryResult = { text: '' };
  for await (const message of messages) {
    if (message.type === 'result') {
      reply.inputTokens = message.usage.input_tokens;
      reply.outputTokens = message.usage.output_tokens;
    }
    if (message.type !== 'assistant') continue;
    const text = message.message.content.map((block) => (block.type === 'text' ? block.text : '')).join('');
    // The engine has continued the reply a few times by then, and would speak of its own settings.
    if (message.error === 'max_output_tokens')
      throw new Error('The output was cut off. Raise maxTokens, or ask for less in one call.');
    // The engine words a refused request as a reply, which must not become a title or a summary.
    if (message.error) throw new Error(text || message.error);
    reply.text += text;
    reply.model = message.message.model;
  }
  return { ...reply, text: reply.text.trim() };
}

/** Stateless requests on a session's connection. Each has an engine process of its own, beside the session's. */
export class OneTurnCompletions {
  constructor(private readonly deps: CompletionDeps) {}

  /** Rejects when the request fails. */
  async queryLlm({
    prompt,
    systemPrompt,
    model,
    maxTokens,
    temperature,
    signal,
  }: LlmQueryRequest): Promise<LlmQueryResult> {
    const { config, startQuery } = this.deps;
    const modelId = resolveRuntimeModelId(model || config.miniModel || getDefaultSummarizationModel());
    const defaults = getDefaultOptions(config);
    const abortController = new AbortController();
    signal?.throwIfAborted();
    signal?.addEventListener('abort', () => abortController.abort(signal.reason), { once: true });
    const options: Options = {
      ...defaults,
      model: resolveClaudeSdkModelForRuntime({ model: modelId, authType: config.authType }),
      maxTurns: 1,
      systemPrompt: systemPrompt || PLAIN_REPLY_PROMPT,
      // Models that think only adaptively refuse the engine's default.
      thinking: { type: 'disabled' },
      // Started from the desktop, the engine would scan the whole disk and set off macOS's privacy prompts.
      cwd: config.workspace.rootPath,
      settingSources: [],
      // A tool call would use up the only turn, and the prompt may quote text from anywhere.
      tools: [],
      persistSession: false,
      abortController,
      // The SDK has no options for these two; the engine reads them from its environment.
      env: {
        ...defaults.env,
        ...(maxTokens && { CLAUDE_CODE_MAX_OUTPUT_TOKENS: String(maxTokens) }),
        ...(temperature !== undefined &&
          acceptsTemperature(modelId) && { CLAUDE_CODE_EXTRA_BODY: JSON.stringify({ temperature }) }),
      },
    };
    return readReply(startQuery(prompt, options));
  }

  /** Asks the connection's small model. Null for an empty reply and for any failure. */
  async runMiniCompletion(prompt: string): Promise<string | null> {
    try {
      if (!this.deps.config.miniModel)
        throw new Error('ClaudeAgent.runMiniCompletion: config.miniModel is required');
      return (await this.queryLlm({ prompt })).text || null;
    } catch (error) {
      this.deps.debug(`[runMiniCompletion] Failed: ${toErrorMessage(error)}`);
      debug('[ClaudeAgent.runMiniCompletion] Failed:', error);
      return null;
    }
  }

  async generateTitle(message: string): Promise<string | null> {
    return validateTitle(await this.runMiniCompletion(buildTitlePrompt(message)));
  }

  async regenerateTitle(
    recentUserMessages: readonly string[],
    lastAssistantResponse: string,
  ): Promise<string | null> {
    return validateTitle(
      await this.runMiniCompletion(buildRegenerateTitlePrompt(recentUserMessages, lastAssistantResponse)),
    );
  }

  /** Moves a large result into the session's folder and summarises it. Null when the result stays as it is. */
  async handleLargeToolResult(
    text: string,
    sessionPath: string,
    context: LargeResponseContext,
  ): Promise<LargeResponseResult | null> {
    try {
      return await handleLargeResponse({
        text,
        sessionPath,
        context,
        summarize: (prompt) => this.runMiniCompletion(prompt),
      });
    } catch (error) {
      this.deps.debug(`[handleLargeToolResult] Failed: ${toErrorMessage(error)}`);
      return null;
    }
  }
}
