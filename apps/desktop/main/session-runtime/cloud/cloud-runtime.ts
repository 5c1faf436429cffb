/*
 * Plays each turn as two backend requests: a POST that hands over the text and answers with the
 * cloud session's id, then a GET whose stream is mapped to events for `onEvent`. `send` drives
 * both and reports the outcome, while `forceAbort` and `dispose` only signal the turn in progress
 * and leave the winding down to `send`. The session id outlives a turn, which is how the next one
 * continues the same conversation.
 */
import type { AgentEvent } from '@ostral/core/agent/agent-event';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { z } from 'zod';
import { slowJsonRequest } from '../../backend/api-client';
import type {
  RuntimeTurnOptions,
  SessionRuntimeAgent,
  SessionRuntimeAgentInput,
} from '../session-runtime-agent';
import { unsupportedFeatureNote } from '../unsupported-feature-note';
import { toAgentEvents } from './cloud-frames';
import { readStreamBlocks } from './server-sent-events';

/**
 * An empty id is refused here, because the stream could not be requested with it.
 */
const startedTurn = z.object({ anthropicSessionId: z.string().min(1) });

/** Runs a session's turns in an agent session behind the backend. The desktop only relays what that session streams. */
export class CloudClaudeAgentRuntime implements SessionRuntimeAgent {
  /**
   * Events emitted while this is null are lost, so it has to be set before the first `send`.
   */
  onEvent: ((event: AgentEvent) => void) | null = null;

  private readonly backendFetch?: BackendFetch;
  private model: string;
  /** Never stored: a new runtime starts a new cloud session. */
  private anthropicSessionId?: string;
  /**
   * Set only while a turn is in progress, so a stop between turns does nothing.
   */
  private currentTurn?: AbortController;
  private disposed = false;

  constructor({ backendFetch, model = '' }: Pick<SessionRuntimeAgentInput, 'backendFetch' | 'model'>) {
    this.backendFetch = backendFetch;
    this.model = model;
  }

  /** Settles when the turn's stream has ended. A failure becomes an event. */
  async send(text: string, _attachments?: FileAttachment[], options?: RuntimeTurnOptions): Promise<void> {
    const { backendFetch } = this;
    // This refusal and the next emit an error alone, without running or idle, since no turn has
    // begun.
    if (!backendFetch)
      return this.emit({ type: 'error', message: 'thin-cloud runtime: no backendFetch configured' });
    if (this.disposed) return this.emit({ type: 'error', message: 'thin-cloud runtime: disposed' });

    const turn = new AbortController();
    // The turn is registered before the wait below, so that a stop can already reach it there. The
    // check after the wait then ends it before the message is acknowledged or posted.
    this.currentTurn = turn;
    try {
      await options?.mayCallModel;
      turn.signal.throwIfAborted();
      if (options?.userMessageUuid)
        this.emit({ type: 'user_message_received', uuid: options.userMessageUuid });
      this.emit({ type: 'session_state', state: 'running' });
      // The id is kept before streaming starts, so a turn stopped halfway still leaves it for the
      // next one.
      this.anthropicSessionId = await this.startTurn(backendFetch, text);
      await this.pumpStream(backendFetch, this.anthropicSessionId, turn.signal);
    } catch (error) {
      // The signal is asked, not the kind of error: whatever fails after a stop is taken as part
      // of the stop and ends the turn quietly.
      if (!turn.signal.aborted) this.emit({ type: 'error', message: toErrorMessage(error) });
    } finally {
      // A stopped turn can end after the next one has begun, and must not pass for the end of that.
      if (this.currentTurn === turn) {
        // Cleared before the idle event goes out, because a handler may start the next turn from
        // that event, and its controller must not be wiped.
        this.currentTurn = undefined;
        this.emit({ type: 'session_state', state: 'idle' });
      }
    }
  }

  forceAbort(): void {
    this.currentTurn?.abort();
  }

  /**
   * The flag refuses later sends, and the abort ends a running one, which still emits its idle
   * state.
   */
  dispose(): void {
    this.disposed = true;
    this.forceAbort();
  }

  getModel(): string {
    return this.model;
  }

  setModel(model: string): void {
    this.model = model;
  }

  prepareModelSwitch(model: string): void {
    this.model = model;
  }

  // The cloud session owns its titles, tools, prompts and settings, so the rest does not apply.

  generateTitle = async () => null;
  regenerateTitle = async () => null;
  getMcpServerStatuses = async () => [];
  getLaunchedMcpServers = () => ({});
  dropMcpServer = async () => undefined;
  backgroundForegroundTask = async () => false;
  stopRuntimeTask = async () => false;
  respondToUserInput = async () => false;
  respondToPermissionRequest = () => false;
  applyCapabilitySnapshot(): void {}
  setUltrathinkOverride(): void {}
  setAdvisorModel(): void {}
  setOnboardingNextStepsHint(): void {}
  setEffort(): void {}
  setContextWindowBeforeCompaction(): void {}
  setCodeModeEnabled(): void {}
  updateWorkingDirectory(): void {}
  retargetRuntimeCwd(): void {}

  /**
   * The handler runs synchronously inside `send`, so it may call `forceAbort` in the middle of a
   * stream.
   */
  private emit(event: AgentEvent): void {
    this.onEvent?.(event);
  }

  /** Not cancellable: the answer names the cloud session, which the next turn continues even after a stop. */
  private async startTurn(backendFetch: BackendFetch, text: string): Promise<string> {
    // On the first turn the id is undefined and drops out of the JSON, so the body is just `{ text
    // }`.
    const response = await backendFetch(
      '/api/v1/thin-cloud/messages',
      slowJsonRequest('POST', { text, anthropicSessionId: this.anthropicSessionId }),
    );
    if (!response.ok)
      throw new Error(
        `thin-cloud send failed (HTTP ${response.status})${await unsupportedFeatureNote(response)}`,
      );
    const answer = startedTurn.safeParse(await response.json());
    if (!answer.success) throw new Error('thin-cloud send: backend returned no session id');
    return answer.data.anthropicSessionId;
  }

  private async pumpStream(
    backendFetch: BackendFetch,
    sessionId: string,
    signal: AbortSignal,
  ): Promise<void> {
    // The id is escaped for the query: `s/1` is sent as `s%2F1`.
    const path = `/api/v1/thin-cloud/stream?anthropicSessionId=${encodeURIComponent(sessionId)}`;
    const response = await backendFetch(path, { headers: { accept: 'text/event-stream' }, signal });
    if (!response.ok || !response.body) throw new Error(`thin-cloud stream failed (HTTP ${response.status})`);
    for await (const block of readStreamBlocks(response.body)) {
      // A stop is noticed between blocks, not between the events of one block. A handler that
      // aborts on `tool_start` therefore still gets the matching `tool_result`, and the call is
      // not left open.
      signal.throwIfAborted();
      for (const event of toAgentEvents(block)) this.emit(event);
    }
  }
}
