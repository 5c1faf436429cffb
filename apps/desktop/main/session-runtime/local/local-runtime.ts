/*
 * Lets the application run a session's agent through one interface, behind which a `ClaudeAgent`,
 * the driver, does the work. The wrapper keeps no state but that driver, so getters read its
 * present value and setters take effect there directly. What it adds is translation: session tool
 * servers go by another name in the driver, and an unset listener is null on one side and
 * undefined on the other. Requests for input or permission come out through the callbacks given at
 * construction, and the answers go back through the two `respondTo` methods.
 */
import type { McpServerStatus } from '@anthropic-ai/claude-agent-sdk';
import type { AgentEvent } from '@ostral/core/agent/agent-event';
import type { PermissionResponse } from '@ostral/core/agent/permission-request';
import type { StopCause } from '@ostral/core/agent/stop-cause';
import type { UserInputResponse } from '@ostral/core/agent/user-input-request';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { EffortLevel } from '@ostral/core/models/effort';
import type { ChatOptions } from '@ostral/shared/agent/chat-options';
import { ClaudeAgent } from '@ostral/shared/agent/claude-agent';
import type { McpServerMap } from '@ostral/shared/agent/launch/mcp-servers';
import type {
  RuntimeSendOptions,
  RuntimeTools,
  SessionRuntimeAgent,
  SessionRuntimeAgentInput,
  SessionRuntimeCapabilitySnapshot,
} from '../session-runtime-agent';

/** The driver needs only the servers that were built from the plan. */
function localChatOptionsFromRuntime({
  productToolPlan: _plan,
  sessionToolServers,
  ...rest
}: RuntimeSendOptions): ChatOptions {
  // Everything not named above passes on as it is, so a new field in the send options reaches the
  // driver without a change here.
  return { ...rest, sessionMcpServers: sessionToolServers };
}

/** Runs a session's turns in an engine process on this machine. */
export class LocalClaudeAgentRuntime implements SessionRuntimeAgent {
  /**
   * One driver serves for the whole life of this object: callers may keep the wrapper, but nothing
   * of the conversation survives in it apart from the driver.
   */
  private readonly driver: ClaudeAgent;

  constructor({ callbacks, initialCapabilitySnapshot, ...input }: SessionRuntimeAgentInput) {
    // Only the blocked names are taken from the first snapshot here. They are copied, so that the
    // driver and the snapshot do not share one array.
    this.driver = new ClaudeAgent({
      ...input,
      disallowedTools: [...initialCapabilitySnapshot.blockedToolNames],
    });
    // These three are set once, whereas `onEvent` can be replaced or taken away later.
    this.driver.onUserInputRequest = callbacks.onUserInputRequest;
    this.driver.onPermissionRequest = callbacks.onPermissionRequest;
    this.driver.onRequestWithdrawn = callbacks.onRequestWithdrawn;
  }

  get onEvent(): ((event: AgentEvent) => void) | null {
    return this.driver.onEvent ?? null;
  }

  set onEvent(listener: ((event: AgentEvent) => void) | null) {
    // Null takes the listener away; the driver knows that state as undefined, and the getter turns
    // it back.
    this.driver.onEvent = listener ?? undefined;
  }

  send(text: string, attachments?: FileAttachment[], options?: RuntimeSendOptions): Promise<void> {
    // Missing options stay undefined instead of becoming an object whose server field is empty.
    return this.driver.send(text, attachments, options && localChatOptionsFromRuntime(options));
  }

  startSpare({ sessionToolServers, sessionToolsFingerprint }: RuntimeTools): void {
    // The servers are renamed as for `send`, and the fingerprint goes with them unchanged.
    this.driver.startSpare({ sessionMcpServers: sessionToolServers, sessionToolsFingerprint });
  }

  applyCapabilitySnapshot({
    sourceMcpServers,
    accountLabels,
    blockedToolNames,
  }: SessionRuntimeCapabilitySnapshot): void {
    // Both calls run without a pause between them, so no other task can start a turn with the new
    // servers and the old blocked names.
    this.driver.setSourceServers(sourceMcpServers, accountLabels);
    this.driver.setDisallowedTools(blockedToolNames);
  }

  getModel(): string {
    return this.driver.getModel();
  }

  generateTitle(firstUserMessage: string): Promise<string | null> {
    return this.driver.generateTitle(firstUserMessage);
  }

  regenerateTitle(recentUserMessages: string[], lastAssistantResponse: string): Promise<string | null> {
    return this.driver.regenerateTitle(recentUserMessages, lastAssistantResponse);
  }

  getMcpServerStatuses(): Promise<McpServerStatus[]> {
    return this.driver.getMcpServerStatuses();
  }

  getLaunchedMcpServers(): McpServerMap {
    return this.driver.getLaunchedMcpServers();
  }

  dropMcpServer(key: string): Promise<void> {
    return this.driver.dropMcpServer(key);
  }

  get holdsWork(): boolean {
    return this.driver.holdsWork;
  }

  get idleSince(): number | undefined {
    return this.driver.idleSince;
  }

  get isEngineAlive(): boolean {
    return this.driver.isEngineAlive;
  }

  get hasLeft(): Promise<void> {
    return this.driver.hasLeft;
  }

  /**
   * Ending the engine, aborting with a cause and destroying the driver are three separate calls on
   * the driver; do not swap one for another.
   */
  endEngine(): void {
    this.driver.endEngine();
  }

  forceAbort(cause?: StopCause): void {
    this.driver.forceAbort(cause);
  }

  dispose(): void {
    this.driver.destroy();
  }

  /**
   * Model and effort travel in one call here, while `setModel` and `setEffort` pass each alone.
   */
  prepareModelSwitch(model: string, effort?: EffortLevel): void {
    this.driver.prepareModelSwitch(model, effort);
  }

  setUltrathinkOverride(enabled: boolean): void {
    this.driver.setUltrathinkOverride(enabled);
  }

  setModel(model: string): void {
    this.driver.setModel(model);
  }

  setAdvisorModel(model: string | undefined): void {
    this.driver.setAdvisorModel(model);
  }

  setOnboardingNextStepsHint(hint: string | undefined): void {
    this.driver.setOnboardingNextStepsHint(hint);
  }

  setEffort(effort: EffortLevel | undefined): void {
    this.driver.setEffort(effort);
  }

  setContextWindowBeforeCompaction(contextWindow: number | undefined): void {
    this.driver.setContextWindowBeforeCompaction(contextWindow);
  }

  setCodeModeEnabled(enabled: boolean): void {
    this.driver.setCodeModeEnabled(enabled);
  }

  updateWorkingDirectory(path: string): void {
    this.driver.updateWorkingDirectory(path);
  }

  /**
   * This is the engine's folder, apart from the one the user sees as chosen above. The two part
   * once an engine session id exists, when `retargetRuntimeBindingForWorkingDirectory` answers no.
   */
  retargetRuntimeCwd(path: string): void {
    this.driver.updateSdkCwd(path);
  }

  backgroundForegroundTask(toolUseId?: string): Promise<boolean> {
    return this.driver.backgroundTasks(toolUseId);
  }

  stopRuntimeTask(taskId: string): Promise<boolean> {
    return this.driver.stopTask(taskId);
  }

  respondToUserInput(requestId: string, response: UserInputResponse): Promise<boolean> {
    return this.driver.respondToUserInput(requestId, response);
  }

  /**
   * Answers at once with a boolean, where `respondToUserInput` gives a promise, which would pass
   * for true if it were not awaited.
   */
  respondToPermissionRequest(response: PermissionResponse): boolean {
    return this.driver.respondToPermissionRequest(response);
  }
}
