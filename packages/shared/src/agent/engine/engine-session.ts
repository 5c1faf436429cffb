import type { SDKTaskStartedMessage, SDKUserMessage } from '@anthropic-ai/claude-agent-sdk';
import type { AgentEvent, SdkLifecycleEvent } from '@ostral/core/agent/agent-event';
import { isExplicitStop, type StopCause } from '@ostral/core/agent/stop-cause';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { debug } from '../../logging/debug';
import { reportError } from '../../logging/error-reporter';
import { ClaudeEventAdapter } from '../adapter/claude-event-adapter';
import type { EngineMessage } from '../adapter/engine-message';
import type { BackendConfig } from '../backend-config';
import { specializeConnectionError } from '../errors/claude-max-errors';
import { parseError } from '../errors/parse-error';
import { mapSDKErrorToTypedError } from '../errors/sdk-error-kinds';
import { classifyStreamFailure, type Diagnosis, ENDED_MID_TURN } from '../errors/stream-failure';
import type { SpawnOptions } from '../launch/spawn-options';
import { logTurnStep } from '../turn-timing';
import type { IdleTimeoutClassification, IdleTimeoutEvidence } from '../watchdog/classify-idle-timeout';
import type { ConnectivityProbe } from '../watchdog/connectivity-probe';
import { idleTimeoutFields, recordIdleTimeoutSpan } from '../watchdog/idle-timeout-report';
import { IdleWatchdog } from '../watchdog/idle-watchdog';
import { EngineProcess, type LiveSettings, type StartQuery } from './engine-process';
import { StreamEvidence } from './stream-evidence';

/** A process that is closed has two seconds to exit. */
const LEAVE_WAIT_MS = 4000;
/** How long a server of the process keeps a browser page or other state for the user to come back to. */
const SERVER_STATE_MS = 60 * 60_000;

interface EngineSessionDeps {
  config: BackendConfig;
  startQuery: StartQuery;
  probe: ConnectivityProbe;
  isWaitingForUserInput: () => boolean;
  isUnattended: () => boolean;
  diagnose: (rawError: string) => Promise<Diagnosis>;
  /** Called when the live process is gone, for whatever reason. */
  onProcessClosed: () => void;
  emit: (event: AgentEvent) => void;
  debug: (message: string) => void;
}

interface EngineLaunch {
  settings: LiveSettings;
  /** Not called for a process that has served a turn and can serve the next. */
  spawnOptions: () => SpawnOptions;
}

interface EngineTurn extends EngineLaunch {
  messages: SDKUserMessage[];
  /** Settles once the message that calls the model may follow those ahead of it. */
  mayCallModel?: Promise<unknown>;
  idleTimeoutMs?: number;
}

/** One conversation with the engine: at most one live process at a time, and the loop that reads it. */
export class EngineSession {
  /** The engine's session id. It outlives a process, and the next one resumes it. */
  sessionId?: string;
  live?: EngineProcess;
  readonly adapter: ClaudeEventAdapter;

  private readonly watchdog: IdleWatchdog;
  private readonly evidence = new StreamEvidence();
  /** The calls that the user wants in the background. */
  private readonly sentToBackground = new Set<string>();
  private turnOpen = false;
  private awaitingFirstSdkMessage = false;
  private stopCount = 0;
  /** Settles once the latest process that was closed is gone. */
  left = Promise.resolve();

  constructor(private readonly deps: EngineSessionDeps) {
    this.sessionId = deps.config.session?.sdkSessionId;
    this.adapter = new ClaudeEventAdapter({
      onDebug: deps.debug,
      mapSDKError: (kind, text) => mapSDKErrorToTypedError(kind, text, deps.config),
    });
    this.watchdog = new IdleWatchdog({
      probe: deps.probe,
      isWaitingForUserInput: deps.isWaitingForUserInput,
      gatherEvidence: () => this.evidence.describeSilence(),
      onTimeout: (classification, evidence) => this.handleIdleTimeout(classification, evidence),
    });
  }

  /** Starts a process ahead of its turn. That turn replaces it unless it would have started the very same. */
  startSpare(launch: EngineLaunch): void {
    if (!this.live) this.spawn(launch);
  }

  /** Hands a turn to the live process, or to a new one. It returns once the messages are queued. */
  async deliver(turn: EngineTurn): Promise<void> {
    const stopsBefore = this.stopCount;
    // The turn before can end during the waits below, when the host already listens for this one.
    this.live?.announce(turn.messages);
    // An engine at work could take up what goes ahead of the message without it.
    if (this.turnOpen) await turn.mayCallModel;
    const candidate = this.live;
    const wasSpare = candidate?.isSpare;
    const isReusable =
      candidate &&
      !candidate.isOutdated &&
      (candidate.shows(turn.settings) || this.holdsWork) &&
      (!wasSpare || (await candidate.isAsGoodAsNew(turn.spawnOptions(), turn.settings))) &&
      (await candidate.applySettings(turn.settings));
    const reused = isReusable && this.live === candidate;
    // A process that was stopped still writes to the transcript that the next one resumes.
    if (!reused) await withDeadline(this.endTurnOfLive(), LEAVE_WAIT_MS);
    if (!reused && this.sessionId && (await this.deps.config.isSessionUnwritten?.()))
      this.sessionId = undefined;
    // A stop that came during the live changes was meant for this turn.
    if (this.stopCount !== stopsBefore) return;

    // To the turn, a spare is a process of its own: it explains a failed start, and counts as started.
    const isFresh = !reused || wasSpare;
    if (!(reused && wasSpare)) this.evidence.forgetStderr();
    const mayCallModel = Promise.resolve(turn.mayCallModel).then(() => this.stopCount === stopsBefore);
    const pushed = (reused ? candidate : this.spawn(turn)).push(turn.messages, mayCallModel);

    this.turnOpen = true;
    this.awaitingFirstSdkMessage = true;
    this.watchdog.idleTimeoutMs = turn.idleTimeoutMs;
    this.armIdleWatchdog();
    this.emitLifecycle(isFresh ? 'query_started' : 'query_reused');
    await pushed;
    if (reused) logTurnStep('agent.queue-pushed', this.appSessionId, { path: wasSpare ? 'spare' : 'reuse' });
  }

  /** For a change that a running process cannot take in. A turn that is open goes on to its end. */
  replaceAtNextSend(): void {
    if (this.live) this.live.isOutdated = true;
  }

  /** Moves a running call to the background, or all of them. */
  async moveToBackground(toolUseId?: string): Promise<boolean> {
    for (const id of toolUseId ? [toolUseId] : this.evidence.activeToolUseIds) this.sentToBackground.add(id);
    return this.live?.query.backgroundTasks(toolUseId) ?? false;
  }

  /** The engine can move a command only once it has reported it as a task, some seconds after its start. */
  private followToBackground({ tool_use_id: id }: SDKTaskStartedMessage): void {
    if (id && this.sentToBackground.has(id))
      this.moveToBackground(id).catch((error) => this.deps.debug(`[background] ${toErrorMessage(error)}`));
  }

  stop(cause: StopCause): void {
    this.stopCount += 1;
    const { live } = this;
    if (isExplicitStop(cause)) {
      this.abortActiveQuery(cause);
      return;
    }
    this.closeTurn();
    live?.query.interrupt().catch(() => {
      debug('[forceAbort] interrupt() failed, falling back to AbortController');
      if (this.live === live) this.abortActiveQuery(cause);
    });
  }

  /**
   * An urgent message can find a turn open. Its old process must not go on with it beside the new one, nor begin another
   * as a command in the background ends: the conversation would go on from there, without the message.
   */
  private endTurnOfLive(): Promise<void> {
    if (this.turnOpen || this.holdsWork) this.abortActiveQuery('superseded');
    return this.left;
  }

  /** Ends the live process, if any. Its loop then drains without effect. */
  closeActiveQuery(): void {
    const { live } = this;
    if (!live) return;
    this.live = undefined;
    this.left = live.ended;
    live.close();
    this.closeTurn();
    this.deps.onProcessClosed();
  }

  /** Whether background work or a server's state would end with the live process. */
  get holdsWork(): boolean {
    const { live, evidence } = this;
    const holdsState =
      live?.hasUsedLocalServer &&
      !this.deps.isUnattended() &&
      Date.now() - (evidence.lastHeardAt ?? 0) < SERVER_STATE_MS;
    return Boolean(live?.hasBackgroundWork || holdsState);
  }

  /** Since when the live process has had nothing to do. Absent while its end would lose something. */
  get idleSince(): number | undefined {
    const isInUse = this.turnOpen || this.holdsWork || this.deps.isWaitingForUserInput();
    return this.live && !isInUse ? this.evidence.lastHeardAt : undefined;
  }

  /** Between turns silence is normal, so the watchdog runs only while a turn is open. */
  armIdleWatchdog(): void {
    if (this.turnOpen) this.watchdog.arm();
  }

  clearIdleWatchdog(): void {
    this.watchdog.clear();
  }

  private get appSessionId(): string | undefined {
    return this.deps.config.session?.id;
  }

  private abortActiveQuery(cause: StopCause): void {
    this.live?.abort(cause);
    this.closeActiveQuery();
  }

  private closeTurn(): void {
    this.turnOpen = false;
    this.watchdog.clear();
    this.evidence.forgetActiveTools();
  }

  private spawn({ spawnOptions, settings }: EngineLaunch): EngineProcess {
    this.closeActiveQuery();
    this.adapter.forgetInterruptedTurn();
    logTurnStep('agent.fresh-spawn-start', this.appSessionId);

    const resume = this.sessionId;
    debug(
      resume
        ? `[ClaudeAgent] Attempting to resume SDK session: ${resume}`
        : '[ClaudeAgent] Starting fresh SDK session (no resume)',
    );
    const options = {
      ...spawnOptions(),
      resume,
      stderr: (chunk: string) => this.evidence.recordStderr(chunk),
    };
    const engine = new EngineProcess(this.deps.startQuery, options, settings, this.appSessionId);
    this.live = engine;
    logTurnStep('agent.fresh-spawn-done', this.appSessionId);

    this.runSessionLoop(engine).catch((error: unknown) =>
      this.deps.debug(`[runSessionLoop] unhandled error: ${toErrorMessage(error)}`),
    );
    return engine;
  }

  private async runSessionLoop(engine: EngineProcess): Promise<void> {
    try {
      for await (const message of engine.query) {
        // A spare's start-up hooks name a session that has no transcript, and so could never be resumed.
        if (this.live === engine && !engine.isSpare) await this.handleMessage(message, engine);
      }
    } catch (error) {
      engine.markEnded();
      if (this.live === engine) await this.handleStreamFailure(error);
      return;
    }
    engine.markEnded();

    if (this.live !== engine) return;
    const heldText = this.adapter.flushPending();
    if (heldText) this.deps.emit(heldText);
    this.handleStreamEnd();
  }

  private async handleMessage(message: EngineMessage, engine: EngineProcess): Promise<void> {
    this.evidence.recordSdkMessage(message);
    if (this.awaitingFirstSdkMessage) {
      this.awaitingFirstSdkMessage = false;
      logTurnStep('agent.first-sdk-msg', this.appSessionId, {
        type: message.type,
        subtype: this.evidence.last.lastSdkMessageSubtype,
      });
    }
    if ('session_id' in message && message.session_id && message.session_id !== this.sessionId) {
      this.sessionId = message.session_id;
      const { session, onSdkSessionIdUpdate } = this.deps.config;
      // The user may have chosen another folder since the process was started.
      if (session) session.sdkCwd = engine.cwd;
      onSdkSessionIdUpdate?.(message.session_id, engine.cwd);
    }

    engine.observeMessage(message);
    if (message.type === 'system' && message.subtype === 'task_started') this.followToBackground(message);
    if (engine.isIdleBeforeTurn(message)) return;
    const reason = this.reasonToGiveUp(message);
    if (reason) return this.giveUp(reason);
    // After a failed turn the engine does not turn idle while a sub-agent works on, so it does not say that it goes on.
    if (!this.turnOpen && message.type === 'system' && message.subtype === 'init')
      this.publish({ type: 'session_state', state: 'running' });
    for (const adapted of this.adapter.adapt(message)) {
      engine.observeEvent(adapted);
      const enriched = await this.attachContextMaxTokens(adapted, engine);
      if (this.live !== engine) return;
      this.publish(specializeConnectionError(enriched, this.deps.config));
    }
  }

  /**
   * The engine goes on for three minutes where nothing answers, or the key is refused. It may yet renew a token, and a
   * gateway that is just starting can refuse a good key for a moment. What would end with the process outweighs the wait.
   */
  private reasonToGiveUp(message: EngineMessage): string | undefined {
    if (message.type !== 'system' || message.subtype !== 'api_retry' || this.holdsWork) return undefined;
    const { attempt, error_status: status } = message;
    if (status === 401 && attempt > 3 && !this.deps.config.oauthTokenRefresh) return 'API Error: 401';
    // After eight seconds, as the backend's proxy does. Nobody waits for an unattended run, which may yet be saved.
    return status === null && attempt > 4 && !this.deps.isUnattended() ? 'Connection error' : undefined;
  }

  private giveUp(reason: string): void {
    this.abortActiveQuery('internal_error');
    const failure: AgentEvent = { type: 'typed_error', error: parseError(reason) };
    this.deps.emit(specializeConnectionError(failure, this.deps.config));
  }

  private publish(event: AgentEvent): void {
    this.evidence.recordAgentEvent(event);
    const isFailure = event.type === 'error' || event.type === 'typed_error';
    // The engine also opens turns by itself, as when a background task reports back.
    if (event.type === 'session_state') this.turnOpen = event.state !== 'idle';
    if (isFailure || !this.turnOpen) this.closeTurn();
    this.armIdleWatchdog();
    this.deps.emit(event);
  }

  private async attachContextMaxTokens(event: AgentEvent, engine: EngineProcess): Promise<AgentEvent> {
    if (event.type !== 'usage_update') return event;
    try {
      // The full report would call the token-count API, with the stream waiting behind it.
      const { maxTokens } = await engine.query.getContextUsage({ detail: 'summary' });
      return Number.isFinite(maxTokens) && maxTokens > 0
        ? { ...event, usage: { ...event.usage, contextMaxTokens: maxTokens } }
        : event;
    } catch (error) {
      this.deps.debug(`[context-usage] getContextUsage failed: ${toErrorMessage(error)}`);
      return event;
    }
  }

  private handleStreamEnd(): void {
    debug('[runSessionLoop] Query iterator done — subprocess exited');
    const wasMidTurn = this.turnOpen;
    this.closeActiveQuery();
    this.emitLifecycle('query_iterator_done', this.evidence.last);
    if (wasMidTurn) this.deps.emit({ type: 'error', message: ENDED_MID_TURN });
  }

  private async handleStreamFailure(error: unknown): Promise<void> {
    reportError(error, { 'error.type': 'sdk_inner_catch' });
    const wasMidTurn = this.turnOpen;
    this.closeActiveQuery();
    const errorName = error instanceof Error ? error.name : undefined;
    this.emitLifecycle('query_error', {
      ...this.evidence.last,
      errorName,
      errorMessage: toErrorMessage(error),
    });
    // Between turns nothing was lost: the next send resumes in a new process.
    if (!wasMidTurn) return;

    const stopsBefore = this.stopCount;
    const event = await classifyStreamFailure(error, {
      stderrTail: this.evidence.stderrTail,
      runtimeSessionId: this.sessionId,
      diagnose: this.deps.diagnose,
    });
    // The diagnosis takes seconds, and must not fail a turn that has started or is being prepared since.
    if (!this.live && this.stopCount === stopsBefore) this.deps.emit(event);
  }

  private handleIdleTimeout(classification: IdleTimeoutClassification, evidence: IdleTimeoutEvidence): void {
    recordIdleTimeoutSpan(classification, evidence, {
      model: this.deps.config.model,
      sessionId: this.appSessionId,
    });
    this.emitLifecycle('idle_timeout', idleTimeoutFields(classification, evidence));
    if (!classification.terminal) return;
    // Closed first, so that a host that answers the error with a new send gets a new process.
    this.abortActiveQuery('timeout');
    this.deps.emit({ type: 'typed_error', error: classification.error });
  }

  private emitLifecycle(event: SdkLifecycleEvent['event'], fields: Partial<SdkLifecycleEvent> = {}): void {
    this.deps.emit(
      withoutUndefined({ ...fields, type: 'sdk_lifecycle', event, runtimeSessionId: this.sessionId }),
    );
  }
}
