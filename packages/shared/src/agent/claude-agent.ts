import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { McpServerStatus, Options } from '@anthropic-ai/claude-agent-sdk';
import type { GetOAuthToken, QueryInput } from '@ostral/claude-agent-sdk/query';
import type { AgentEvent } from '@ostral/core/agent/agent-event';
import type { PermissionRequest, PermissionResponse } from '@ostral/core/agent/permission-request';
import type { StopCause } from '@ostral/core/agent/stop-cause';
import type { UserInputRequest, UserInputResponse } from '@ostral/core/agent/user-input-request';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { EffortLevel } from '@ostral/core/models/effort';
import { estimateTokens } from '@ostral/core/text/estimate-tokens';
import { type ConfigWatcher, createConfigWatcher } from '../config/watcher/config-watcher';
import { type LargeResponseResult, TOKEN_LIMIT } from '../large-responses/handle-large-response';
import type { LargeResponseContext } from '../large-responses/summarization-prompt';
import type { LlmQueryRequest, LlmQueryResult } from '../llm/llm-query-request';
import { debug } from '../logging/debug';
import { expandPath } from '../paths/portable-path';
import { getDateTimeContext } from '../prompts/turn-context';
import {
  getSessionScopedToolCallbacks,
  registerSessionScopedToolCallbacks,
  type SessionScopedToolCallbacks,
  unregisterSessionScopedToolCallbacks,
} from '../session-tools/session-scoped-tool-callbacks';
import { getSessionPath } from '../sessions/session-paths';
import { renderConnectorSkills } from '../skills/connector-skills';
import {
  type BackendConfig,
  type ClaudeAgentInput,
  clampCompactionWindow,
  resolveBackendConfig,
  sessionWorkingDirectory,
} from './backend-config';
import type { ChatOptions, SessionTools } from './chat-options';
import { type ClaudeRuntime, createRealClaudeRuntime } from './claude-runtime';
import { runErrorDiagnostics } from './diagnostics/run-error-diagnostics';
import type { LiveSettings } from './engine/engine-process';
import { EngineSession } from './engine/engine-session';
import { buildAgentHooks } from './hooks/agent-hooks';
import { KnownFiles } from './hooks/known-files';
import { autoCompactWindowOf, buildLiveSettings } from './launch/live-settings';
import { foldersOfServers, type McpServerMap, withoutProfileHolders } from './launch/mcp-servers';
import { resolveRuntimeModelId } from './launch/sdk-model';
import {
  buildSpawnOptions,
  type SpawnOptions,
  systemPromptOptions,
  uniqueLocalPlugins,
} from './launch/spawn-options';
import { makeWorkingFolder, requireWorkingFolder } from './launch/working-folder';
import { buildGetOAuthTokenCallback } from './oauth-token-callback';
import { OneTurnCompletions } from './one-turn-completions';
import { buildCanUseTool } from './requests/can-use-tool';
import { UserRequests } from './requests/user-requests';
import { buildSDKUserMessages, buildStandardBlocks, contextIn } from './turn-messages';
import { createTurnPolicyState, recordTurnPolicyTelemetry } from './turn-policy/turn-policy';
import { logTurnStep } from './turn-timing';
import { createIdleTimeoutConnectivityProbe } from './watchdog/connectivity-probe';

const TIME_HOLDS_MS = 10 * 60_000;

/**
 * The driver of one session's agent. It keeps one engine process alive across turns and reports everything through
 * `onEvent`. ARCHITECTURE.md lists which changes reach that process and which replace it.
 */
export class ClaudeAgent {
  onEvent?: (event: AgentEvent) => void;
  onPermissionRequest?: (request: PermissionRequest) => void;
  onUserInputRequest?: (request: UserInputRequest) => void;
  /** Nobody waits for the answer any more, as when an urgent message has cut the call short. */
  onRequestWithdrawn?: (requestId: string) => void;
  onPlanSubmitted?: (planPath: string) => void;
  onDebug?: (message: string) => void;
  onConfigValidationError?: (fileName: string, errors: string[]) => void;
  isUnattended = false;

  private readonly config: BackendConfig;
  private readonly modeSessionId: string;
  private readonly runtime: ClaudeRuntime;
  private readonly oauthTokenCallback?: GetOAuthToken;
  private readonly engine: EngineSession;
  private readonly requests: UserRequests;
  private readonly completions: OneTurnCompletions;
  private readonly toolCallbacks: SessionScopedToolCallbacks;
  private configWatcher?: ConfigWatcher;
  private turnPolicyState = createTurnPolicyState({ prompt: '' });
  /** The text of the current turn. */
  private userRequest = '';
  private messageContext = '';
  private timeToldAt = 0;
  private sourceMcpServers: McpServerMap = {};
  /** Of a server that comes and goes, too: only a new process would learn of a change. */
  private serverFolders: ReadonlySet<string> = new Set();
  private accountLabels: Record<string, string> = {};
  private ultrathinkOverride = false;
  /** The agent that called the browser wait last, "" for the chat's own. The tool cannot see who calls. */
  private browserWaiter = '';
  private destroyed = false;

  constructor(input: ClaudeAgentInput) {
    const config = resolveBackendConfig(input);
    this.config = config;
    this.modeSessionId = config.session?.id ?? `temp-${Date.now()}`;
    this.runtime = input.runtime ?? createRealClaudeRuntime();
    this.oauthTokenCallback =
      config.oauthTokenRefresh &&
      buildGetOAuthTokenCallback(config.oauthTokenRefresh, {
        sessionId: config.session?.id,
        connectionSlug: config.session?.llmConnection,
      });

    this.requests = new UserRequests({
      host: this,
      pauseWatchdog: () => this.engine.clearIdleWatchdog(),
      resumeWatchdog: () => this.engine.armIdleWatchdog(),
    });
    const startQuery = (prompt: QueryInput['prompt'], options: Options) =>
      this.runtime.startQuery({ prompt, options, getOAuthToken: this.oauthTokenCallback });
    this.completions = new OneTurnCompletions({
      config,
      startQuery,
      debug: (message) => this.debug(message),
    });
    this.engine = new EngineSession({
      config,
      startQuery,
      probe:
        input.idleTimeoutConnectivityProbe ??
        createIdleTimeoutConnectivityProbe(config.envOverrides?.ANTHROPIC_BASE_URL),
      isWaitingForUserInput: () => this.requests.isWaitingForUserInput(),
      isUnattended: () => this.isUnattended,
      diagnose: (rawError) => runErrorDiagnostics(rawError, config),
      onProcessClosed: () => {
        this.requests.cancelAll();
        config.onEngineClosed?.();
      },
      emit: (event) => this.onEvent?.(event),
      debug: (message) => this.debug(message),
    });

    debug(`Using model: ${config.model}`);
    this.toolCallbacks = this.buildToolCallbacks(input);
    registerSessionScopedToolCallbacks(this.modeSessionId, this.toolCallbacks);
    if (!config.isHeadless && !input.skipConfigWatcher) this.startConfigWatcher();
  }

  /** Hands one turn to the engine and returns; the answer arrives through `onEvent`. Await it before the next. */
  async send(text: string, attachments: FileAttachment[] = [], options: ChatOptions = {}): Promise<void> {
    if (this.destroyed) throw new Error('Cannot send to an agent that has been destroyed');
    logTurnStep('agent.send-entry', this.config.session?.id, { reuse: Boolean(this.engine.live) });
    this.turnPolicyState = createTurnPolicyState({ prompt: text, context: options.turnPolicyContext });
    recordTurnPolicyTelemetry(this.turnPolicyState, 'turn_policy.classified');
    this.isUnattended = options.isUnattended ?? false;
    this.userRequest = text;

    if (!text.trim() && attachments.length === 0 && !options.modelContextBlocks?.length) {
      this.onEvent?.({ type: 'error', message: 'Cannot send empty message' });
      return;
    }

    renderConnectorSkills({ codeModeEnabled: this.config.codeModeEnabled });
    const { accountLabels } = this;
    const messages = buildSDKUserMessages({ text, attachments, options, accountLabels }, this.config);
    this.messageContext = contextIn(messages);
    this.timeToldAt = Date.now();
    await this.engine.deliver({
      messages,
      settings: this.liveSettings(options),
      spawnOptions: () => this.spawnOptions(),
      mayCallModel: options.mayCallModel,
      idleTimeoutMs: options.idleTimeoutMs,
    });
    this.ultrathinkOverride = false;
  }

  /** Starts the engine ahead of the first send, and commits the agent to nothing. */
  startSpare(tools: SessionTools): void {
    if (this.destroyed) return;
    renderConnectorSkills({ codeModeEnabled: this.config.codeModeEnabled });
    const settings = this.liveSettings(tools);
    this.engine.startSpare({
      settings: { ...settings, mcpServers: withoutProfileHolders(settings.mcpServers) },
      spawnOptions: () => this.spawnOptions(),
    });
  }

  /** False when no such request is pending. */
  respondToPermissionRequest(response: PermissionResponse): boolean {
    return this.requests.respondToPermissionRequest(response);
  }

  /** False when no such question is pending. */
  async respondToUserInput(requestId: string, response: UserInputResponse): Promise<boolean> {
    return this.requests.respondToUserInput(requestId, response);
  }

  /** Stops the running turn and releases everything that waits on the user. */
  forceAbort(cause: StopCause = 'user_stop'): void {
    this.requests.cancelAll();
    this.engine.stop(cause);
  }

  /** Ends the agent for good: it emits nothing more. */
  destroy(): void {
    this.destroyed = true;
    this.onEvent = undefined;
    this.onConfigValidationError = undefined;
    this.forceAbort('silent_stop');
    this.engine.sessionId = undefined;
    // The session's next agent may have registered already.
    if (getSessionScopedToolCallbacks(this.modeSessionId) === this.toolCallbacks)
      unregisterSessionScopedToolCallbacks(this.modeSessionId);
    this.stopConfigWatcher();
    this.debug('Base agent destroyed');
  }

  // One-turn requests. They run beside the live process and leave it alone.

  runMiniCompletion(prompt: string): Promise<string | null> {
    return this.completions.runMiniCompletion(prompt);
  }

  queryLlm(request: LlmQueryRequest): Promise<LlmQueryResult> {
    return this.completions.queryLlm(request);
  }

  generateTitle(message: string): Promise<string | null> {
    return this.completions.generateTitle(message);
  }

  regenerateTitle(
    recentUserMessages: readonly string[],
    lastAssistantResponse: string,
  ): Promise<string | null> {
    return this.completions.regenerateTitle(recentUserMessages, lastAssistantResponse);
  }

  isLargeResponse(text: string): boolean {
    return estimateTokens(text) > TOKEN_LIMIT;
  }

  handleLargeToolResult(
    text: string,
    sessionPath: string,
    context: LargeResponseContext,
  ): Promise<LargeResponseResult | null> {
    return this.completions.handleLargeToolResult(text, sessionPath, context);
  }

  // Changes that reach the live process at the next send.

  getModel(): string {
    return this.config.model;
  }

  setModel(model: string): void {
    const { config } = this;
    config.model = resolveRuntimeModelId(model);
    if (config.session) config.session.model = config.model;
    config.contextWindowBeforeCompaction = clampCompactionWindow(
      config.model,
      config.contextWindowBeforeCompaction,
    );
  }

  setEffort(effort: EffortLevel | undefined): void {
    this.config.effort = effort;
    this.debug(`Effort set to: ${effort}`);
  }

  /** Gives the next turn, and only that one, the highest effort. */
  setUltrathinkOverride(enabled: boolean): void {
    this.ultrathinkOverride = enabled;
    this.debug(`Ultrathink override: ${enabled ? 'ENABLED' : 'disabled'}`);
  }

  setContextWindowBeforeCompaction(value: number | undefined): void {
    this.config.contextWindowBeforeCompaction = clampCompactionWindow(this.config.model, value);
    // A live process can be given another window, but not be relieved of one.
    if (autoCompactWindowOf(this.config) === undefined && this.engine.live?.autoCompactWindow !== undefined)
      this.replaceUnlessHoldingWork();
  }

  /** `labels` names the account behind each server key. */
  setSourceServers(servers: McpServerMap, labels: Record<string, string> = {}): void {
    const folders = new Set([...this.serverFolders, ...foldersOfServers(servers)]);
    this.replaceOnChange(this.serverFolders, folders);
    this.serverFolders = folders;
    this.sourceMcpServers = servers;
    this.accountLabels = labels;
    this.debug(`Source MCP servers set: ${Object.keys(servers).join(', ') || 'none'}`);
  }

  updateWorkingDirectory(path: string): void {
    const plugins = uniqueLocalPlugins(this.config);
    if (this.config.session) this.config.session.workingDirectory = expandPath(path);
    // Only a new process takes in the skills of another folder.
    if (!isDeepStrictEqual(plugins, uniqueLocalPlugins(this.config))) this.replaceUnlessHoldingWork();
    this.debug(`Working directory updated: ${path}`);
  }

  /** Only the next process sees this. */
  updateSdkCwd(path: string): void {
    if (this.config.session) this.config.session.sdkCwd = path;
    this.debug(`SDK cwd updated: ${path}`);
  }

  // Changes for which the next send replaces the process. The host repeats them before each, so only a real one counts.

  prepareModelSwitch(model: string, effort?: EffortLevel): void {
    const { config } = this;
    this.replaceUnlessHoldingWork();
    config.model = resolveRuntimeModelId(model);
    config.effort = effort ?? config.effort;
    debug(`[prepareModelSwitch] Next turn runs with model=${config.model}, effort=${config.effort}`);
  }

  setAdvisorModel(model: string | undefined): void {
    const { session } = this.config;
    this.replaceOnChange(session?.advisorModel, model);
    if (session) session.advisorModel = model;
  }

  setOnboardingNextStepsHint(hint: string | undefined): void {
    this.replaceOnChange(this.config.onboardingNextStepsHint, hint);
    this.config.onboardingNextStepsHint = hint;
  }

  setCodeModeEnabled(enabled: boolean): void {
    this.replaceOnChange(this.config.codeModeEnabled ?? false, enabled);
    this.config.codeModeEnabled = enabled;
  }

  setDisallowedTools(toolNames: readonly string[]): void {
    this.replaceOnChange(new Set(this.config.disallowedTools), new Set(toolNames));
    this.config.disallowedTools = [...toolNames];
  }

  // Reads and controls of the live process. None of them starts one.

  /** Whether background work, or a page that a local server holds, would end with the live process. */
  get holdsWork(): boolean {
    return this.engine.holdsWork;
  }

  /** Absent without a live process, and while its end would lose more than the time to start the next. */
  get idleSince(): number | undefined {
    return this.engine.idleSince;
  }

  get isEngineAlive(): boolean {
    return this.engine.live !== undefined;
  }

  /** Settles once no process that was closed writes to the transcript any more. */
  get hasLeft(): Promise<void> {
    return this.engine.left;
  }

  /** Ends the process between turns. The next send resumes the conversation. */
  endEngine(): void {
    this.engine.closeActiveQuery();
  }

  async getMcpServerStatuses(): Promise<McpServerStatus[]> {
    return this.engine.live?.query.mcpServerStatus() ?? [];
  }

  /** The servers that the live process was given. */
  getLaunchedMcpServers(): McpServerMap {
    return this.engine.live?.mcpServers ?? {};
  }

  async dropMcpServer(key: string): Promise<void> {
    await this.engine.live?.dropServer(key);
  }

  backgroundTasks(toolUseId?: string): Promise<boolean> {
    return this.engine.moveToBackground(toolUseId);
  }

  async stopTask(taskId: string): Promise<boolean> {
    const { live } = this.engine;
    await live?.query.stopTask(taskId);
    return live !== undefined;
  }

  startConfigWatcher(): void {
    if (this.configWatcher) return;
    this.configWatcher = createConfigWatcher(
      sessionWorkingDirectory(this.config) ?? this.config.workspace.rootPath,
      {
        onValidationError: (fileName, { errors }) => {
          this.debug(`[config-watcher] Config validation error: ${fileName}`);
          this.onConfigValidationError?.(
            fileName,
            errors.map(({ message }) => message),
          );
        },
      },
    );
    this.debug('[config-watcher] Config watcher started');
  }

  stopConfigWatcher(): void {
    if (!this.configWatcher) return;
    this.configWatcher.stop();
    this.configWatcher = undefined;
    this.debug('[config-watcher] Config watcher stopped');
  }

  private debug(message: string): void {
    this.onDebug?.(message);
  }

  private replaceOnChange<Value>(previous: Value, next: Value): void {
    if (!isDeepStrictEqual(previous, next)) this.engine.replaceAtNextSend();
  }

  /** For a change that can wait, or that a live process takes in nearly as well. */
  private replaceUnlessHoldingWork(): void {
    if (!this.engine.holdsWork) this.engine.replaceAtNextSend();
  }

  /** A question can be answered, and a computer woken, days after the message: "tomorrow" is another day then. */
  private tellTime(): string | undefined {
    const now = new Date();
    if (now.getTime() - this.timeToldAt < TIME_HOLDS_MS) return undefined;
    this.timeToldAt = now.getTime();
    return getDateTimeContext(now);
  }

  private liveSettings(tools: SessionTools): LiveSettings {
    const { config, sourceMcpServers } = this;
    const effort = this.ultrathinkOverride ? 'max' : config.effort;
    return buildLiveSettings(config, { effort, tools, sourceMcpServers });
  }

  private spawnOptions(): SpawnOptions {
    const { config } = this;
    const sessionPath = getSessionPath(config.workspace.rootPath, this.modeSessionId);
    const sdkCwd = config.session?.sdkCwd ?? sessionPath;
    if (!this.engine.sessionId && sdkCwd === sessionWorkingDirectory(config)) requireWorkingFolder(sdkCwd);
    // The engine needs the workspace's, too.
    for (const folder of [sdkCwd, config.workspace.rootPath]) makeWorkingFolder(folder);

    const knownFiles = new KnownFiles(sdkCwd);
    const hookContext = () => ({
      knownFiles,
      messageContext: this.messageContext,
      standardContext: () =>
        buildStandardBlocks(config, this.accountLabels)
          .map(({ content }) => content)
          .join('\n'),
      promptOptions: () => systemPromptOptions(config),
      tellTime: () => this.tellTime(),
      workspaceRootPath: config.workspace.rootPath,
      workspaceId: config.workspace.id,
      sessionWorkingDirectory: sessionWorkingDirectory(config),
      sdkCwd,
      pagesFolder: join(sessionPath, 'long_responses'),
      refuseToolCall: config.refuseToolCall,
      describeReadableVersion: config.describeReadableVersion,
      takePdfPages: config.takePdfPages,
      giveOwnName: config.giveOwnName,
      onChromeNeeded: config.onChromeNeeded,
      onBrowserWait: (agentId = '') => {
        this.browserWaiter = agentId;
      },
      onDebug: this.onDebug,
    });
    return {
      ...buildSpawnOptions(config, [...this.serverFolders]),
      cwd: sdkCwd,
      // The settings of a project can start programs. Only its instructions are read from the working folder.
      projectConfigRoot: config.workspace.rootPath,
      canUseTool: buildCanUseTool(this.requests, {
        sessionId: this.modeSessionId,
        sdkCwd,
        getThreadId: () => this.engine.sessionId ?? config.session?.id ?? 'claude-session',
      }),
      hooks: buildAgentHooks(
        hookContext,
        () => this.turnPolicyState,
        async (text, context) =>
          this.isLargeResponse(text)
            ? this.handleLargeToolResult(text, sessionPath, { ...context, userRequest: this.userRequest })
            : null,
        config.fileGuard,
      ),
    };
  }

  private buildToolCallbacks(input: ClaudeAgentInput): SessionScopedToolCallbacks {
    const {
      searchIntegrations,
      getTeamMemories,
      onAuthRequest,
      onWorkflowCardsPresented,
      onBrowserWaitForUser,
    } = input;
    return {
      getWorkingDirectory: () => sessionWorkingDirectory(this.config) ?? this.config.session?.sdkCwd,
      connectionSlug: input.connectionSlug ?? input.session?.llmConnection,
      queryFn: (request) => this.queryLlm(request),
      searchIntegrations,
      getTeamMemories,
      onAuthRequest,
      onWorkflowCardsPresented,
      backendFetch:
        input.backendFetch ?? (() => Promise.reject(new Error('Managed backend fetch callback unavailable'))),
      onBrowserWaitForUser:
        onBrowserWaitForUser &&
        ((reason, callSignal) =>
          this.requests.handleBrowserWaitForUser(
            (signal) => onBrowserWaitForUser(reason, signal, this.browserWaiter),
            callSignal,
          )),
      onPlanSubmitted: (planPath) => {
        this.debug(`[ClaudeAgent] onPlanSubmitted received: ${planPath}`);
        this.onPlanSubmitted?.(planPath);
      },
    };
  }
}
