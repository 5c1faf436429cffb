/*
 * Puts one subtask to a model and answers with its text, by one of two routes: the Messages API
 * through a client, or a query callback that takes a single text prompt. Both run inside the same
 * kind of span and turn a failed call into an LlmCallError. On the API route the request is built
 * before the span opens, because its token limit goes into the span's attributes. Usage is
 * recorded before the reply is formatted, so a reply that is then rejected still leaves its token
 * counts.
 */
import type Anthropic from '@anthropic-ai/sdk';
import { APIError } from '@anthropic-ai/sdk';
import type {
  Message,
  MessageCreateParamsNonStreaming,
  ThinkingConfigParam,
} from '@anthropic-ai/sdk/resources/messages';
import type { Attributes, Span } from '@opentelemetry/api';
import { sanitizeAnthropicJsonPayload } from '@ostral/claude-agent-sdk/payload-sanitizer';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { acceptsTemperature, acceptsThinkingBudget } from '@ostral/core/models/model-family';
import { timeForAgent } from '@ostral/core/text/time-for-agent';
import type { LlmQueryResult } from '../../llm/llm-query-request';
import { withSpan } from '../../telemetry/spans';
import type { SessionScopedToolCallbacks } from '../session-scoped-tool-callbacks';
import { formatApiKeyError } from './api-errors';
import type { ContentBlock } from './attachments';
import { LlmCallError, type LlmInput, type OutputSchema } from './llm-input';

const DEFAULT_OUTPUT_TOKENS = 4096;
const DEFAULT_THINKING_BUDGET = 10_000;
/** A longer answer is streamed: a busy model can take more than the five minutes after which an idle connection is dropped. */
const MAX_UNSTREAMED_TOKENS = 8000;
const REQUEST_TIMEOUT_MS = 10 * 60 * 1000;
/**
 * Names the tool and also forces the choice of it in buildRequest. The two must agree, since the
 * API refuses a tool_choice for a tool that is not in the list.
 */
const STRUCTURED_OUTPUT_TOOL = 'structured_output';
const CUT_OFF_ADVICE = 'Raise maxTokens, or ask for less in one call.';

export interface Subtask {
  sessionId: string;
  input: LlmInput;
  model: string;
  schema: OutputSchema | undefined;
  signal: AbortSignal;
  /** The attachments, then the prompt. */
  blocks: ContentBlock[];
}

function withLlmSubtaskSpan(
  { sessionId, input, model, schema }: Subtask,
  attributes: Attributes,
  work: (span: Span) => Promise<string>,
) {
  // The prompt length counts characters, not tokens, and leaves the attachments and the system
  // prompt out.
  const common = {
    'session.id': sessionId,
    'llm.model': model,
    'llm.structured_output': Boolean(schema),
    'llm.prompt_length': input.prompt.length,
    'llm.attachment_count': input.attachments?.length ?? 0,
  };
  // The route's attributes are spread last, so they win over a common one with the same key.
  return withSpan('llm.subtask', { ...common, ...attributes }, work);
}

/** What thinks only adaptively also leaves its thoughts out unless asked for them. */
function thinkingConfig(model: string, budget: number): ThinkingConfigParam {
  return acceptsThinkingBudget(model)
    ? { type: 'enabled', budget_tokens: budget }
    : { type: 'adaptive', display: 'summarized' };
}

/**
 * The API counts thoughts against max_tokens, so the budget is added to the room for the answer.
 * With thinking on and both defaults, the limit is 10,000 + 4,096 = 14,096, which send then
 * streams; without thinking it is 4,096 and goes unstreamed.
 */
function buildRequest({ input, model, schema, blocks }: Subtask): MessageCreateParamsNonStreaming {
  const {
    systemPrompt,
    thinking,
    thinkingBudget = DEFAULT_THINKING_BUDGET,
    maxTokens = DEFAULT_OUTPUT_TOKENS,
  } = input;
  // The API takes no temperature other than 1 together with extended thinking, so the caller's
  // value is overridden here. Models that accept no temperature get none at all, further down.
  const temperature = thinking ? 1 : input.temperature;
  return {
    model,
    max_tokens: thinking ? thinkingBudget + maxTokens : maxTokens,
    messages: [{ role: 'user', content: blocks }],
    // Without the day, it takes "due by March 14" for that of a year long past. The engine tells it by itself.
    system: [systemPrompt, `It is ${timeForAgent(new Date())}.`].filter(Boolean).join('\n\n'),
    ...(temperature !== undefined && acceptsTemperature(model) && { temperature }),
    ...(thinking && { thinking: thinkingConfig(model, thinkingBudget) }),
    ...(schema && {
      tools: [
        {
          name: STRUCTURED_OUTPUT_TOOL,
          description: 'Output structured data matching the required schema',
          input_schema: schema,
        },
      ],
      tool_choice: { type: 'tool', name: STRUCTURED_OUTPUT_TOOL },
    }),
  };
}

/**
 * Both ways end in a complete Message, so callers need not know which one was taken. The limit
 * compared is the whole max_tokens, including any thinking budget.
 */
async function send(
  { messages }: Anthropic,
  request: MessageCreateParamsNonStreaming,
  signal: AbortSignal,
): Promise<Message> {
  const { value } = sanitizeAnthropicJsonPayload(request, { component: 'shared.call_llm.messages.create' });
  const options = { timeout: REQUEST_TIMEOUT_MS, signal };
  return value.max_tokens > MAX_UNSTREAMED_TOKENS
    ? messages.stream(value, options).finalMessage()
    : messages.create(value, options);
}

/**
 * Partial lets a reply without usage or stop reason pass: what is there gets recorded. The total
 * is input plus output only, so 10 in, 5 out and 100 read from the cache give 15.
 */
function recordUsageAttrs(span: Span, { usage, stop_reason }: Partial<Message>): void {
  if (stop_reason) span.setAttribute('llm.stop_reason', stop_reason);
  if (!usage) return;
  const { input_tokens = 0, output_tokens = 0 } = usage;
  span.setAttributes({
    'llm.input_tokens': input_tokens,
    'llm.output_tokens': output_tokens,
    'llm.cache_read_tokens': usage.cache_read_input_tokens ?? 0,
    'llm.cache_creation_tokens': usage.cache_creation_input_tokens ?? 0,
    'llm.total_tokens': input_tokens + output_tokens,
  });
}

/**
 * With a schema the answer is the forced tool's input as JSON, and any text blocks are ignored.
 * Otherwise the text blocks are joined, with the thoughts in front if thinking was asked for.
 */
function formatApiKeyResponse({ content, stop_reason }: Message, { input, schema }: Subtask): string {
  const isCutOff = stop_reason === 'max_tokens';
  if (schema) {
    // The first half of a list would pass for all of it.
    if (isCutOff) throw new LlmCallError(`The output was cut off. ${CUT_OFF_ADVICE}`);
    // The API hands over the tool's input as a parsed object, so it is only serialized again and
    // not checked against the schema.
    const call = content.find((block) => block.type === 'tool_use');
    if (!call)
      throw new LlmCallError(
        'Structured output expected but model did not return tool_use block. Try rephrasing the prompt.',
      );
    return JSON.stringify(call.input, null, 2);
  }
  const texts = content.filter((block) => block.type === 'text').map(({ text }) => text);
  // Plain text is still of use when it is incomplete, so it is kept and marked, not rejected. The
  // notice also counts as content: a reply that spent all its tokens on thinking returns it and
  // does not reach the error below.
  if (isCutOff) texts.push(`[The output was cut off here. ${CUT_OFF_ADVICE}]`);
  if (!input.thinking) return texts.join('\n');
  // Only the first thinking block is shown.
  const thought = content.find((block) => block.type === 'thinking');
  const answer = [thought && `<thinking>\n${thought.thinking}\n</thinking>`, ...texts]
    .filter(Boolean)
    .join('\n\n');
  if (!answer)
    throw new LlmCallError(
      'Thinking mode returned no content. Try increasing thinkingBudget or simplifying the task.',
    );
  return answer;
}

/** A direct call to the Messages API, with every feature. */
export function askWithApiKey(client: Anthropic, subtask: Subtask): Promise<string> {
  const request = buildRequest(subtask);
  const attributes = {
    'llm.path': 'api_key',
    'llm.max_tokens': request.max_tokens,
    'llm.thinking_enabled': Boolean(request.thinking),
  };
  return withLlmSubtaskSpan(subtask, attributes, async (span) => {
    // The catch covers the sending alone. Errors thrown while formatting the reply keep their own
    // wording and are not taken for API errors.
    const reply = await send(client, request, subtask.signal).catch((error: unknown) => {
      // A connection failure or an abort is an APIError without a status, and is recorded as 0.
      if (error instanceof APIError) span.setAttribute('llm.api_error_status', error.status ?? 0);
      throw new LlmCallError(formatApiKeyError(error));
    });
    recordUsageAttrs(span, reply);
    return formatApiKeyResponse(reply, subtask);
  });
}

/**
 * The counts may be undefined here. The total is set only when both are known, as a sum with
 * undefined would be NaN.
 */
function recordQueryAttrs(span: Span, { model, inputTokens, outputTokens }: LlmQueryResult): void {
  span.setAttributes({
    'llm.model_used': model,
    'llm.input_tokens': inputTokens,
    'llm.output_tokens': outputTokens,
  });
  if (inputTokens !== undefined && outputTokens !== undefined)
    span.setAttribute('llm.total_tokens', inputTokens + outputTokens);
}

/** One text prompt on the session's own connection. A schema can only be asked for, not enforced. */
export function askWithQueryFn(
  queryFn: NonNullable<SessionScopedToolCallbacks['queryFn']>,
  subtask: Subtask,
): Promise<string> {
  const { input, model, schema, signal, blocks } = subtask;
  // Without a schema this is undefined, and the filter below drops it from the system prompt.
  const instruction =
    schema &&
    `You MUST respond with valid JSON matching this schema:\n${JSON.stringify(schema, null, 2)}\n\nRespond with ONLY the JSON object, no other text or markdown formatting.`;
  return withLlmSubtaskSpan(subtask, { 'llm.path': 'oauth' }, async (span) => {
    // Blocks other than text are left out of the prompt, since this route carries a single string.
    // If there is neither a system prompt nor a schema, the empty join becomes undefined. Unlike
    // buildRequest, this passes maxTokens and temperature on as given, with no defaults.
    const reply = await queryFn({
      prompt: blocks.flatMap((block) => (block.type === 'text' ? block.text : [])).join('\n\n'),
      systemPrompt: [input.systemPrompt, instruction].filter(Boolean).join('\n\n') || undefined,
      model,
      maxTokens: input.maxTokens,
      temperature: input.temperature,
      signal,
    }).catch((error: unknown) => {
      throw new LlmCallError(`call_llm failed: ${toErrorMessage(error)}`);
    });
    recordQueryAttrs(span, reply);
    return reply.text;
  });
}
