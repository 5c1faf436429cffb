import { isDeepStrictEqual } from 'node:util';
import type { McpSetServersResult, Options, Query, SDKUserMessage } from '@anthropic-ai/claude-agent-sdk';
import type { AgentEvent } from '@ostral/core/agent/agent-event';
import type { StopCause } from '@ostral/core/agent/stop-cause';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { isRecord } from '@ostral/core/json/is-record';
import { CHROME_BROWSER_SERVER_KEY } from '@ostral/core/local-mcp/server-key';
import { buildAutoCompactSettings } from '@ostral/core/models/context-windows';
import { pickDefined } from '@ostral/core/records/pick';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { parseQualifiedToolName, toEngineName } from '@ostral/core/tools/qualified-tool-name';
import { debug } from '../../logging/debug';
import type { SessionToolGates } from '../../session-tools/tool-gates';
import type { EngineMessage } from '../adapter/engine-message';
import type { McpServerMap } from '../launch/mcp-servers';
import type { SpawnOptions } from '../launch/spawn-options';
import { rememberStartupFiles, stampInstructions } from '../launch/startup-files';
import type { ThinkingOptions } from '../launch/thinking-config';
import { createMessageQueue } from '../message-queue';
import { logTurnStep } from '../turn-timing';
import { LostServers } from './lost-servers';

/** An engine that does not answer is left to the turn's watchdog. */
const SERVER_STATUS_WAIT_MS = 3000;

/** What a send can change on a process that is already running. */
export interface LiveSettings extends ThinkingOptions {
  model: string;
  autoCompactWindow?: number;
  mcpServers?: McpServerMap;
  sessionToolsFingerprint?: string;
  toolGates?: SessionToolGates;
  /** Stands for the skills on disk. */
  skills: string;
}

/** The SDK reads this option of an interruption, but its published types leave it out. */
interface CancelQueued {
  cancelQueued: boolean;
}

export type StartQuery = (prompt: AsyncIterable<SDKUserMessage>, options: Options) => Query;

function externalServers(servers: McpServerMap): McpServerMap {
  return Object.fromEntries(Object.entries(servers).filter(([, server]) => server.type !== 'sdk'));
}

/** What the engine gives an older model that cannot think adaptively, though asked to. */
const DEFAULT_THINKING_TOKENS = 31_999;

/**
 * The engine takes a change of the kind of thinking as a budget: none is off, and a model that thinks adaptively takes any
 * other for on. No limit would bring back what the process was started with, which may be off.
 */
function thinkingTokensOf({ thinking }: ThinkingOptions): number {
  if (thinking?.type === 'disabled') return 0;
  return (thinking?.type === 'enabled' && thinking.budgetTokens) || DEFAULT_THINKING_TOKENS;
}

/** In-process servers are built anew for every send, so only their keys are compared. */
function isSameServerSet(a: McpServerMap, b: McpServerMap): boolean {
  return (
    isDeepStrictEqual(new Set(Object.keys(a)), new Set(Object.keys(b))) &&
    isDeepStrictEqual(externalServers(a), externalServers(b))
  );
}

/** The options that follow the user's files and settings. The others are fixed for an agent's life. */
const variableOptions = (options: Options) =>
  pickDefined(options, ['systemPrompt', 'tools', 'disallowedTools', 'plugins', 'cwd', 'settings']);

/** One engine process, with its input queue and the settings it currently runs on. */
export class EngineProcess {
  readonly query: Query;
  private readonly lostServers: LostServers;
  /** True until it is given its first turn. */
  isSpare = true;
  /** True once a setting has changed that it only reads as it starts. */
  isOutdated = false;
  /**
   * True once it has called a server that it runs itself, which may hold a page or other state that ends with it. The
   * tabs of the managed browser do not.
   */
  hasUsedLocalServer = false;
  /** True while a shell, a watch or a sub-agent goes on, which can outlast the turn and ends with the process. */
  hasBackgroundWork = false;
  private readonly firstToolsFingerprint?: string;
  private readonly haveStartupFilesChanged: ReturnType<typeof rememberStartupFiles>;
  private readonly firstInstructions: string;
  /** When the engine was ready for its first message. */
  private upSince?: number;
  private readonly queue = createMessageQueue();
  private readonly abortController = new AbortController();
  private readonly ending = Promise.withResolvers<void>();
  /** Settles when the process is gone. */
  readonly ended = this.ending.promise;
  /** The message that starts the latest turn, until the engine takes it up. */
  private waitingMessageUuid?: string;

  constructor(
    start: StartQuery,
    private readonly options: SpawnOptions,
    private settings: LiveSettings,
    private readonly sessionId: string | undefined,
  ) {
    const { model, thinking, effort, mcpServers, autoCompactWindow } = settings;
    const { abortController } = this;
    this.firstToolsFingerprint = settings.sessionToolsFingerprint;
    this.haveStartupFilesChanged = rememberStartupFiles(options);
    this.firstInstructions = stampInstructions(options);
    this.query = start(
      this.queue.generator,
      withoutUndefined({
        ...options,
        model,
        thinking,
        effort,
        mcpServers,
        settings: { ...options.settings, ...buildAutoCompactSettings(autoCompactWindow) },
        abortController,
      }),
    );
    this.query.initializationResult().then(
      () => {
        this.upSince = Date.now();
      },
      () => undefined,
    );
    this.lostServers = new LostServers(this.query);
  }

  markEnded(): void {
    this.ending.resolve();
  }

  /** The folder it was started in, under which the engine files the transcript. */
  get cwd(): string | undefined {
    return this.options.cwd;
  }

  get signal(): AbortSignal {
    return this.abortController.signal;
  }

  get autoCompactWindow(): number | undefined {
    return this.settings.autoCompactWindow;
  }

  get mcpServers(): McpServerMap | undefined {
    return this.settings.mcpServers;
  }

  /** Whether a process started now, with these, would be just like this one, but for servers that it still lacks. */
  async isAsGoodAsNew(
    options: SpawnOptions,
    { mcpServers = {}, ...settings }: LiveSettings,
  ): Promise<boolean> {
    const { mcpServers: ownServers = {}, ...ownSettings } = this.settings;
    return (
      isDeepStrictEqual(variableOptions(options), variableOptions(this.options)) &&
      isDeepStrictEqual(settings, ownSettings) &&
      isSameServerSet(
        Object.fromEntries(Object.entries(mcpServers).filter(([key]) => key in ownServers)),
        ownServers,
      ) &&
      !this.haveStartupFilesChanged(this.upSince) &&
      !(await this.hasGivenUpOnServer())
    );
  }

  /** Ends a server that another chat needs. The next send that wants it starts it again. */
  async dropServer(key: string): Promise<void> {
    const { [key]: _dropped, ...mcpServers } = this.settings.mcpServers ?? {};
    await this.applyServers({ ...this.settings, mcpServers });
    this.settings = { ...this.settings, mcpServers };
  }

  /** From now on the engine's rest says nothing of the turn, until it has taken up the last of these messages. */
  announce(messages: SDKUserMessage[]): void {
    this.waitingMessageUuid = messages.at(-1)?.uuid;
  }

  /**
   * The last message alone calls the model. It follows once `mayCallModel` holds, and the engine takes up what goes ahead
   * of it meanwhile.
   */
  async push(messages: SDKUserMessage[], mayCallModel: Promise<boolean>): Promise<void> {
    this.isSpare = false;
    this.announce(messages);
    for (const message of messages.slice(0, -1)) this.queue.push(message);
    if (await mayCallModel) for (const message of messages.slice(-1)) this.queue.push(message);
    else this.waitingMessageUuid = undefined;
  }

  /**
   * Give this every message, in order. The engine turns idle whenever it has nothing to do, which can be after a
   * turn's context message, or at the end of a failed turn that the host has already followed with a new one.
   */
  isIdleBeforeTurn(message: EngineMessage): boolean {
    if (message.type === 'command_lifecycle' && message.state !== 'queued') {
      if (message.command_uuid === this.waitingMessageUuid) this.waitingMessageUuid = undefined;
    }
    const isIdle =
      message.type === 'system' && message.subtype === 'session_state_changed' && message.state === 'idle';
    return isIdle && this.waitingMessageUuid !== undefined;
  }

  observeMessage(message: EngineMessage): void {
    this.lostServers.observeMessage(message);
    if (message.type === 'system' && message.subtype === 'background_tasks_changed')
      this.hasBackgroundWork = message.tasks.some(({ ambient }) => !ambient);
  }

  observeEvent(event: AgentEvent): void {
    this.lostServers.observeEvent(event);
    const slug = event.type === 'tool_start' && parseQualifiedToolName(event.toolName)?.serverSlug;
    if (!slug) return;
    this.hasUsedLocalServer ||= Object.entries(this.settings.mcpServers ?? {}).some(
      ([key, server]) =>
        'command' in server && key !== CHROME_BROWSER_SERVER_KEY && toEngineName(key) === slug,
    );
  }

  /**
   * Whether the model sees what holds now. It goes on seeing the tools and instructions that the process began with, as
   * they were then, and has to search for other tools.
   */
  shows({ sessionToolsFingerprint }: LiveSettings): boolean {
    return (
      sessionToolsFingerprint === this.firstToolsFingerprint &&
      stampInstructions(this.options) === this.firstInstructions
    );
  }

  /** Brings the process to the given settings. False when that takes a new process. */
  async applySettings(next: LiveSettings): Promise<boolean> {
    const current = this.settings;
    // A process goes on offering the model the tools that it began with, even those that it can no longer run.
    if (!isDeepStrictEqual(next.toolGates, current.toolGates)) return false;

    const autoCompactWindow = next.autoCompactWindow ?? current.autoCompactWindow;
    const flags = {
      ...(autoCompactWindow !== current.autoCompactWindow && { autoCompactWindow }),
      ...(next.effort !== current.effort && { effortLevel: next.effort ?? null }),
    };
    try {
      if (next.model !== current.model)
        await this.timed('agent.set-model', { model: next.model }, () => this.query.setModel(next.model));
      if (!isDeepStrictEqual(next.thinking, current.thinking))
        await this.query.setMaxThinkingTokens(thinkingTokensOf(next));
      if (Object.keys(flags).length > 0) await this.query.applyFlagSettings(flags);
      if (next.skills !== current.skills) await this.query.reloadPlugins();
      await this.applyServers(next);
      await this.lostServers.reconnect(next.mcpServers);
    } catch (error) {
      debug('[send] A live change failed, closing active query:', error);
      return false;
    }
    this.settings = { ...next, autoCompactWindow };
    return true;
  }

  abort(cause?: StopCause): void {
    // A process that is closed has two seconds to exit, and would go on with its turn during them.
    this.interrupt();
    this.abortController.abort(cause);
  }

  close(): void {
    // Elsewhere a signal tells the engine to end, at which it takes its shells along. Windows has no such signal.
    if (process.platform === 'win32') this.interrupt();
    try {
      this.query.close();
    } catch (error) {
      debug('[closeActiveQuery] close() failed:', error);
    }
    this.queue.close();
  }

  /** Ends the turn and all background work. */
  private interrupt(): void {
    // A message that the engine has not begun with would be answered all the same.
    const interrupt: (options: CancelQueued) => Promise<unknown> = this.query.interrupt.bind(this.query);
    // The end of the process cuts off the answer.
    interrupt({ cancelQueued: true }).catch(() => undefined);
  }

  /** The engine does not come back to a server that was down as it started. */
  private async hasGivenUpOnServer(): Promise<boolean> {
    try {
      // One that is still starting has tried none yet, and asking it would hold the message back.
      if (!(await withDeadline(this.query.initializationResult(), 0))) return false;
      const servers = (await withDeadline(this.query.mcpServerStatus(), SERVER_STATUS_WAIT_MS)) ?? [];
      return servers.some(({ status }) => status === 'failed' || status === 'needs-auth');
    } catch (error) {
      debug('[send] The spare did not report its servers:', error);
      return true;
    }
  }

  private async applyServers({ mcpServers: next, sessionToolsFingerprint }: LiveSettings): Promise<void> {
    const current = this.settings.mcpServers ?? {};
    const toolsChanged = sessionToolsFingerprint !== this.settings.sessionToolsFingerprint;
    if (!next || (!toolsChanged && isSameServerSet(current, next))) return;

    await this.timed('agent.set-mcp-servers', { keyCount: Object.keys(next).length }, async () => {
      // The engine drops a server that it was spawned with only after a call has named it, and it replaces an
      // in-process server only after a call has left it out. One call ahead of the real one does both.
      const external = externalServers(current);
      const dropsServer = Object.keys(external).some((key) => !(key in next));
      if (toolsChanged || dropsServer) await this.query.setMcpServers(toolsChanged ? external : current);
      return countChanges(await this.query.setMcpServers(next));
    });
  }

  private async timed(
    step: string,
    extra: Record<string, unknown>,
    change: () => Promise<unknown>,
  ): Promise<void> {
    logTurnStep(`${step}-start`, this.sessionId, extra);
    try {
      const outcome = await change();
      logTurnStep(`${step}-done`, this.sessionId, isRecord(outcome) ? outcome : undefined);
    } catch (error) {
      logTurnStep(`${step}-failed`, this.sessionId);
      throw error;
    }
  }
}

function countChanges({ added, removed, errors }: McpSetServersResult) {
  return { added: added.length, removed: removed.length, errors: Object.keys(errors).length };
}
