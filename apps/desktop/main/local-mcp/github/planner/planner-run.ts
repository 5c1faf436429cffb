/*
 * Runs the Claude engine once for a prompt and gives back the text it wrote. Messages from the
 * query stream pass through a reader, which gathers the reply, remembers an error result and emits
 * progress events. Once the stream ends, the outcome is decided in a fixed order: time-out, error
 * result, empty reply, then success. Rate limits get an error class of their own, so that a caller
 * can tell them from other failures.
 */
import type { Options, SDKMessage } from '@anthropic-ai/claude-agent-sdk';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { TrustedGithubPlannerEvent } from '@ostral/core/local-mcp/github-install';
import type { ClaudeRuntime } from '@ostral/shared/agent/claude-runtime';
import { getDefaultOptions, type SdkRuntimeConfig } from '@ostral/shared/agent/launch/default-options';
import { getOstralSdkConfigDir } from '@ostral/shared/agent/launch/sdk-config';
import { boundOutput } from '../run-command';
import {
  type TrustedGithubPlannerCredentials,
  trustedGithubPlannerEnvOverrides,
} from './planner-credentials';

const MAX_TURNS = 5;

export type EmitPlannerEvent = (event: TrustedGithubPlannerEvent) => void;

export class TrustedGithubPlannerRateLimitError extends Error {
  override readonly name = 'TrustedGithubPlannerRateLimitError';

  constructor(text: string) {
    super(`Claude GitHub MCP planner was rate-limited: ${text.slice(0, 200)}`);
  }
}

function throwIfRateLimited(text: string): void {
  // Finds "rate limit", "rate_limit", "rate-limited" and "ratelimit" in any case. The number must
  // stand alone, so 1429 does not count.
  if (/\b429\b|rate[ _-]?limit/i.test(text)) throw new TrustedGithubPlannerRateLimitError(text);
}

/** Collects the reply of one run and reports its progress. */
class ReplyReader {
  reply = '';
  errorText: string | undefined;
  /**
   * Once a delta has been emitted, complete messages are no longer emitted as text, or the
   * listener would get the same words twice. It is not reset during the run.
   */
  private sawPartialText = false;

  constructor(private readonly emit: EmitPlannerEvent) {}

  read(message: SDKMessage): void {
    if (message.type === 'stream_event') {
      const { event } = message;
      if (event.type === 'content_block_delta' && event.delta.type === 'text_delta') {
        this.sawPartialText = true;
        this.emit({ kind: 'text_delta', text: event.delta.text });
      } else if (event.type === 'content_block_start' && event.content_block.type === 'tool_use') {
        const toolName = event.content_block.name;
        this.emit({ kind: 'tool_use', toolName, text: `Using ${toolName}` });
      }
    } else if (message.type === 'assistant') {
      const text = message.message.content
        .flatMap((block) => (block.type === 'text' ? block.text : []))
        .join('\n');
      // The reply is built from complete messages and not from deltas, so it does not depend on
      // partial streaming. Texts of successive messages are joined without a separator.
      this.reply += text;
      if (text && !this.sawPartialText) this.emit({ kind: 'assistant_text', text });
    } else if (message.type === 'result') {
      // An error is only stored here, not thrown. The caller raises it after the stream has ended,
      // when stderr can be added to it.
      if (message.subtype !== 'success')
        this.errorText = message.errors.join(', ') || `Claude planner ended with ${message.subtype}`;
      // The engine reports a refused request as a "success" that is an error.
      else if (message.is_error) this.errorText = message.result;
      else this.emit({ kind: 'result', text: 'Claude planner finished with success.' });
    }
  }
}

interface PlannerRun extends Pick<Options, 'model' | 'effort'> {
  prompt: string;
  credentials: TrustedGithubPlannerCredentials;
  claudeRuntime: ClaudeRuntime;
  runtimeConfig: SdkRuntimeConfig;
  timeoutMs: number;
  emit: EmitPlannerEvent;
}

/** One short run of the engine, whose only tool is web search. Answers the text of its reply. */
export async function callClaudeRuntimeTrustedGithubPlanner(run: PlannerRun): Promise<string> {
  const { prompt, model, effort, credentials, claudeRuntime, runtimeConfig, timeoutMs } = run;
  const abortController = new AbortController();
  const reader = new ReplyReader(run.emit);
  let stderr = '';
  // Reads stderr at the moment of the call, so it includes what has arrived by then.
  const withStderr = (text: string) => `${text}\n${stderr}`.trim();
  const options: Options = {
    ...getDefaultOptions({ envOverrides: trustedGithubPlannerEnvOverrides(credentials), runtimeConfig }),
    model,
    effort,
    thinking: { type: 'adaptive' },
    maxTurns: MAX_TURNS,
    includePartialMessages: true,
    cwd: getOstralSdkConfigDir(),
    settingSources: [],
    tools: ['WebSearch'],
    permissionMode: 'bypassPermissions',
    allowDangerouslySkipPermissions: true,
    abortController,
    stderr: (chunk) => {
      // Bounded on every chunk, so a noisy process cannot make the string grow without end.
      stderr = boundOutput(stderr + chunk);
    },
  };

  // Covers the whole run, not the wait for a single message. The finally block clears it on
  // success and failure alike, so no timer outlives the run.
  const timer = setTimeout(() => abortController.abort(), timeoutMs);
  try {
    const { getOAuthToken } = credentials;
    for await (const message of claudeRuntime.startQuery({ prompt, options, getOAuthToken }))
      reader.read(message);
  } catch (error) {
    // After an error result the query also throws, and says less than the result did.
    if (!abortController.signal.aborted && reader.errorText === undefined) {
      // The thrown error may not mention the limit while stderr does, so both are searched before
      // the error is passed on as it came.
      throwIfRateLimited(withStderr(toErrorMessage(error)));
      throw error;
    }
  } finally {
    clearTimeout(timer);
  }

  // Comes before the error result, because aborting can itself produce an error. A time-out is
  // thus reported as one and not taken for a rate limit. Seconds are rounded up: 1500 ms reads as
  // 2s.
  if (abortController.signal.aborted)
    throw new Error(`Claude GitHub MCP planner timed out after ${Math.ceil(timeoutMs / 1000)}s.`);
  if (reader.errorText !== undefined) {
    const text = withStderr(reader.errorText);
    // Must run before the general error below, which a caller could not recognize as a rate limit.
    // It searches the full text, whereas the general error keeps 500 characters.
    throwIfRateLimited(text);
    throw new Error(`Claude GitHub MCP planner failed: ${text.slice(0, 500)}`);
  }
  const reply = reader.reply.trim();
  // A run may end in success with nothing but tool calls or whitespace, which leaves no plan to
  // parse.
  if (!reply) throw new Error('No text in Claude GitHub MCP planner response.');
  return reply;
}
