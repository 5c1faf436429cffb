import type { McpServerStatus } from '@anthropic-ai/claude-agent-sdk';
import type { AgentEvent } from '@ostral/core/agent/agent-event';
import type { PermissionRequest, PermissionResponse } from '@ostral/core/agent/permission-request';
import type { StopCause } from '@ostral/core/agent/stop-cause';
import type { UserInputRequest, UserInputResponse } from '@ostral/core/agent/user-input-request';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { EffortLevel } from '@ostral/core/models/effort';
import type { ClaudeAgentInput } from '@ostral/shared/agent/backend-config';
import type { TurnOptions } from '@ostral/shared/agent/chat-options';
import type { McpServerMap } from '@ostral/shared/agent/launch/mcp-servers';
import type { ProductToolPlan } from './tools/product-tool-plan';

/** What an agent may use in its next turn. */
export interface SessionRuntimeCapabilitySnapshot {
  /** The session's user, managed and built-in servers, merged. */
  sourceMcpServers: McpServerMap;
  /** By server key, the account that is connected there. */
  accountLabels: Record<string, string>;
  blockedToolNames: string[];
}

export type InitialCapabilitySnapshot = Pick<SessionRuntimeCapabilitySnapshot, 'blockedToolNames'>;

export interface SessionRuntimeAgentInput extends Omit<ClaudeAgentInput, 'disallowedTools'> {
  initialCapabilitySnapshot: InitialCapabilitySnapshot;
  callbacks: {
    onUserInputRequest(request: UserInputRequest): void;
    onPermissionRequest(request: PermissionRequest): void;
    onRequestWithdrawn(requestId: string): void;
  };
}

export interface RuntimeTurnOptions extends TurnOptions {
  userMessageUuid: string;
}

export interface RuntimeTools {
  productToolPlan: ProductToolPlan;
  /** By tool channel, the in-process servers of this send. */
  sessionToolServers: McpServerMap;
  /** Equal for two sends whose servers offer the same tools. */
  sessionToolsFingerprint: string;
}

export interface RuntimeSendOptions extends RuntimeTurnOptions, RuntimeTools {
  idleTimeoutMs: number;
}

/**
 * The only surface through which a session's agent is driven. An operation that does not apply to a runtime does
 * nothing, and a false answer means "not handled", so that nobody waits for what will never come.
 */
export interface SessionRuntimeAgent {
  onEvent: ((event: AgentEvent) => void) | null;
  getModel(): string;
  generateTitle(firstUserMessage: string): Promise<string | null>;
  regenerateTitle(recentUserMessages: string[], lastAssistantResponse: string): Promise<string | null>;
  /** The end of the turn is told by its events: a runtime may return long before it. */
  send(text: string, attachments?: FileAttachment[], options?: RuntimeSendOptions): Promise<void>;
  /** Starts the engine ahead of the first send. Absent where there is nothing to start. */
  startSpare?(tools: RuntimeTools): void;
  applyCapabilitySnapshot(snapshot: SessionRuntimeCapabilitySnapshot): void;
  /** Empty without a live engine. */
  getMcpServerStatuses(): Promise<McpServerStatus[]>;
  /** As the live engine was given them. Empty without one. */
  getLaunchedMcpServers(): McpServerMap;
  /** Ends one of them until the next send. */
  dropMcpServer(key: string): Promise<void>;
  /** Whether background work, or a page that a local server holds, would end with the live engine. */
  readonly holdsWork?: boolean;
  /** Since when the live engine has had nothing to do. Absent without one, and while its end would lose something. */
  readonly idleSince?: number;
  /** Whether the engine that has had the messages so far is alive, and so knows them all. */
  readonly isEngineAlive?: boolean;
  /** Settles once no engine that was closed during a turn writes to the transcript any more. */
  readonly hasLeft?: Promise<void>;
  /** Ends it between turns. The next send starts another, which goes on with the conversation. */
  endEngine?(): void;
  forceAbort(cause?: StopCause): void;
  dispose(): void;
  prepareModelSwitch(model: string, effort?: EffortLevel): void;
  setUltrathinkOverride(enabled: boolean): void;
  setModel(model: string): void;
  setAdvisorModel(model: string | undefined): void;
  setOnboardingNextStepsHint(hint: string | undefined): void;
  setEffort(effort: EffortLevel | undefined): void;
  setContextWindowBeforeCompaction(contextWindow: number | undefined): void;
  setCodeModeEnabled(enabled: boolean): void;
  updateWorkingDirectory(path: string): void;
  retargetRuntimeCwd(path: string): void;
  backgroundForegroundTask(toolUseId?: string): Promise<boolean>;
  stopRuntimeTask(taskId: string): Promise<boolean>;
  respondToUserInput(requestId: string, response: UserInputResponse): Promise<boolean>;
  respondToPermissionRequest(response: PermissionResponse): boolean;
}
