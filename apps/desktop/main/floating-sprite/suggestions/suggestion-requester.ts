/*
 * Gets proposals for a window from the user's default Anthropic connection while sparing calls.
 * bind picks the connection and returns a function that runs suggest and times it. suggest goes
 * through the cheap answers first, namely cache by title, cooldown and cache by content, and only
 * then lets callModel send the request. The cache and the cooldowns live in the instance, so one
 * requester has to be kept across requests for them to have any effect. Inside, an array means
 * success and a string is the reason for a failure.
 */
import Anthropic from '@anthropic-ai/sdk';
import { isAnthropicProvider } from '@ostral/core/llm-connections/auth-types';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import type { WindowReaderFacet } from '@ostral/host/facets/window-reader';
import { getValidClaudeOAuthToken } from '@ostral/shared/auth/claude-token';
import { resolveAnthropicConnectionAuth } from '@ostral/shared/auth/connection-auth';
import { getDefaultLlmConnection, getLlmConnection } from '@ostral/shared/config/llm-connections';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { resolveConnectionBaseUrl } from '@ostral/shared/llm/connection-base-url';
import { callAnthropicStructuredTool, MissingToolCallError } from '@ostral/shared/llm/structured-tool-call';
import { resolveSuggestionModel } from '@ostral/shared/llm/suggestion-model';
import { failureMessage } from '../../ipc/failure-message';
import { followLog } from '../follow-log';
import { SuggestionCacheState } from './suggestion-cache-state';
import { buildUserText, type LlmSuggestionRequest, SUGGESTION_SYSTEM_PROMPT } from './suggestion-prompt';
import {
  PROPOSE_SUGGESTIONS_TOOL,
  type ProposedSuggestion,
  parseSuggestionsToolInput,
} from './suggestion-tool';

const LLM_TIMEOUT_MS = 14_000;
const LLM_MAX_TOKENS = 1000;
const LLM_TEMPERATURE = 0.5;
/**
 * Counted from the moment the limited answer arrives, separately for each connection.
 */
const RATE_LIMIT_COOLDOWN_MS = 120_000;
/**
 * Shortens what goes to the log. The caller gets the reason and not the message.
 */
const MAX_REASON_CHARS = 200;
/**
 * Bounds the reading of large windows, which happens before the model call and so adds to the
 * user's wait.
 */
const WINDOW_TEXT_LIMITS = { maxChars: 4000, maxNodes: 2000, maxDepth: 30, timeoutMs: 600 };

type FailureReason = 'rate_limited' | 'timeout' | 'unavailable' | 'invalid';

type LlmSuggestionOutcome = { latencyMs: number } & (
  | { status: 'ok'; suggestions: ProposedSuggestion[] }
  | { status: 'error'; reason: FailureReason }
);

/**
 * The first match wins. A missing tool call is settled by its type, before the message patterns
 * can claim it. The patterns catch errors that are not instances of the SDK's classes: a message
 * with "429" or "rate_limit_error" gives 'rate_limited', but "4290" does not, because of the word
 * boundaries. Whatever matches nothing is 'unavailable'.
 */
function classifyFailure(error: unknown): FailureReason {
  const message = failureMessage(error, '');
  if (error instanceof MissingToolCallError) return 'invalid';
  if (error instanceof Anthropic.RateLimitError || /\b429\b|rate.?limit/i.test(message))
    return 'rate_limited';
  const timedOut =
    error instanceof Anthropic.APIConnectionTimeoutError ||
    error instanceof Anthropic.APIUserAbortError ||
    /timeout/i.test(message);
  return timedOut ? 'timeout' : 'unavailable';
}

/**
 * The text comes first because it announces the screenshot as attached below.
 */
function buildContent(request: LlmSuggestionRequest, visibleText: string): Anthropic.ContentBlockParam[] {
  const text = { type: 'text', text: buildUserText(request, visibleText) } as const;
  if (!request.screenshotPng) return [text];
  const data = Buffer.from(request.screenshotPng).toString('base64');
  return [text, { type: 'image', source: { type: 'base64', media_type: 'image/png', data } }];
}

/** Asks the model of the default connection, unless it was asked about this screen lately or is rate limited. */
export class SuggestionRequester {
  private readonly cache = new SuggestionCacheState();
  /**
   * Holds the time at which calls may resume, by connection. Past times are left in place, as they
   * no longer hold anything back.
   */
  private readonly rateLimitCooldownUntilBySlug = new Map<string, number>();

  constructor(
    private readonly proxyUrl: string,
    private readonly windowReader: WindowReaderFacet | undefined,
  ) {}

  /** Nothing when the default connection cannot serve the call. Only reading the credential can reject. */
  bind(): ((request: LlmSuggestionRequest) => Promise<LlmSuggestionOutcome>) | undefined {
    // Looked up at each bind, so a new default connection serves the next request.
    const slug = getDefaultLlmConnection();
    const connection = slug ? getLlmConnection(slug) : null;
    if (!connection || !isAnthropicProvider(connection.providerType)) return undefined;
    return async (request) => {
      // The latency covers the cache lookups and the reading of the window as well as the model
      // call, so a cache hit shows up as a very short one.
      const startedAt = Date.now();
      const answer = await this.suggest(connection, request);
      const latencyMs = Date.now() - startedAt;
      return typeof answer === 'string'
        ? { status: 'error', reason: answer, latencyMs }
        : { status: 'ok', suggestions: answer, latencyMs };
    };
  }

  private async suggest(connection: LlmConnection, request: LlmSuggestionRequest) {
    const { slug } = connection;
    const { snapshot } = request;
    // Stands before the cooldown, so a known screen is answered even while the connection is
    // limited. It also spares the reading of the window.
    const sameTitle = this.cache.findByTitle(slug, snapshot);
    if (sameTitle) return sameTitle;

    // With a limit hit 30 seconds ago, 90,000 ms remain and no call is made. A connection that was
    // never limited counts from zero, which gives a negative number.
    const remainingMs = (this.rateLimitCooldownUntilBySlug.get(slug) ?? 0) - Date.now();
    if (remainingMs > 0) {
      followLog.info('llm suggest in cooldown', { remainingMs });
      return 'rate_limited';
    }

    // Without consent the text stays empty, and the comparison by content rests on the title's
    // words.
    const visibleText = request.useScreenContext ? await this.extractFocusedWindowText(snapshot.pid) : '';
    const sameContent = this.cache.findByContent(slug, snapshot, visibleText);
    if (sameContent) return sameContent;

    const answer = await this.callModel(connection, request, visibleText);
    // Failures are not cached. After a timeout or an invalid answer the next request tries the
    // model again, while a rate limit starts the cooldown.
    if (typeof answer !== 'string') this.cache.store(slug, snapshot, visibleText, answer);
    else if (answer === 'rate_limited')
      this.rateLimitCooldownUntilBySlug.set(slug, Date.now() + RATE_LIMIT_COOLDOWN_MS);
    return answer;
  }

  /** Empty when it cannot be read: the model then does without. */
  private async extractFocusedWindowText(pid: number): Promise<string> {
    if (pid <= 0) return '';
    // Without a reader the whole chain gives undefined, and a rejected read becomes null. Both end
    // in the empty text below.
    const read = await this.windowReader?.readWindowText(pid, WINDOW_TEXT_LIMITS).catch(() => null);
    if (!read?.text.trim()) return '';
    // Separates the text from the other facts, so that the log gets its length but not its words.
    const { text, ...facts } = read;
    followLog.info('window text read', { chars: text.length, ...facts });
    return text;
  }

  private async callModel(
    connection: LlmConnection,
    request: LlmSuggestionRequest,
    visibleText: string,
  ): Promise<ProposedSuggestion[] | FailureReason> {
    // Outside the try block, so a rejection here passes through suggest to whoever called the
    // bound function. A connection without credentials does not throw but ends as 'unavailable'
    // below.
    const auth = await resolveAnthropicConnectionAuth(connection, getCredentialManager(), {
      resolveOauthAccessToken: async ({ slug }) => (await getValidClaudeOAuthToken(slug)).accessToken,
    });
    const model = resolveSuggestionModel(connection);
    if (!auth || !model) {
      followLog.warn(auth ? 'llm suggest no model resolved' : 'llm suggest no credentials');
      return 'unavailable';
    }
    followLog.info('llm suggest request', {
      bundleId: request.snapshot.bundleId,
      connection: connection.slug,
      model,
      screenshotBytes: request.screenshotPng?.length ?? 0,
      visibleTextChars: visibleText.length,
      connected: request.connectedIntegrations.length,
      available: request.availableIntegrations.length,
    });
    try {
      const input = await callAnthropicStructuredTool({
        baseUrl: resolveConnectionBaseUrl(connection, this.proxyUrl),
        auth,
        model,
        maxTokens: LLM_MAX_TOKENS,
        temperature: LLM_TEMPERATURE,
        system: SUGGESTION_SYSTEM_PROMPT,
        tool: PROPOSE_SUGGESTIONS_TOOL,
        messages: [{ role: 'user', content: buildContent(request, visibleText) }],
        timeoutMs: LLM_TIMEOUT_MS,
      });
      const suggestions = parseSuggestionsToolInput(input);
      // An empty list is a failure, which keeps it out of the cache. Otherwise the same screen
      // would go without proposals until the entry expired.
      if (suggestions.length === 0) {
        followLog.warn('llm suggest unparseable tool input');
        return 'invalid';
      }
      followLog.info('llm suggest ok', { model, kinds: suggestions.map(({ kind }) => kind) });
      return suggestions;
    } catch (error) {
      const reason = classifyFailure(error);
      const message = failureMessage(error, 'unknown').slice(0, MAX_REASON_CHARS);
      const what = error instanceof MissingToolCallError ? 'no tool_use block' : 'request failed';
      followLog.warn(`llm suggest ${what}`, { reason, message });
      return reason;
    }
  }
}
