import type { SpanContext } from '@opentelemetry/api';
import type { StopCause } from '@ostral/core/agent/stop-cause';
import type { Workspace } from '@ostral/core/config/stored-config';
import type { LocalMcpServerEntry } from '@ostral/core/local-mcp/server-records';
import type { PendingInput } from '@ostral/core/sessions/pending-input';
import type { PendingUserActionRequest } from '@ostral/core/sessions/pending-user-action-request';
import type { SessionBinding } from '@ostral/core/sessions/session-binding';
import type { LastMessageRole, SessionFields } from '@ostral/core/sessions/session-fields';
import type { TranscriptImportFailure } from '@ostral/core/sessions/session-list-item';
import type {
  BackgroundTask,
  SessionDebugDiagnostics,
  SessionStatus,
} from '@ostral/core/sessions/session-runtime-projection';
import type { WorkflowCard } from '@ostral/core/tools/workflow-cards';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { EntryExtensionsByUuid } from '@ostral/shared/sessions/transcript/entry-extensions';
import type { AgentCredentialSnapshot } from '../session-runtime/launch/credential-snapshot';
import type { SessionRuntimeBinding } from '../session-runtime/local/runtime-binding';
import type { AdditionalMcpServers } from '../session-runtime/mcp/additional-servers';
import type { SessionRuntimeAgent } from '../session-runtime/session-runtime-agent';
import type { TurnTracker } from '../session-runtime/turn-tracker';
import type { TurnHandle } from './turn/turn-handle';

/** The state of a session that lasts only as long as the process. */
export interface SessionRuntimeState {
  /** Created before the first turn. */
  agent: SessionRuntimeAgent | null;
  entries: SessionEntry[];
  /** "idle", "running", or another state that the agent engine reports. */
  sessionState: string;
  /** The text block that is streaming now. */
  streamingText: string;
  streamingTargetUuid?: string;
  streamingParentToolUseId?: string;
  /** Raised at each turn start, so that late work can tell that its turn is over. */
  processingGeneration: number;
  pendingInputs: PendingInput[];
  pendingUserActionRequests: PendingUserActionRequest[];
  backgroundTasks: BackgroundTask[];
  backgroundTaskIdsByToolUseId: Map<string, string>;
  /** By MCP server, the tool call that is running on it now. */
  activeAuthAnchorToolUseIdsByServer: Map<string, string>;
  /** Command lines by shell id. */
  backgroundShellCommands: Map<string, string>;
  currentStatus?: SessionStatus;
  pendingWorkflowPicker?: WorkflowCard[];
}

/** What a session keeps of its folder and sidecar. */
export interface SessionStoredState extends SessionFields {
  /** As stored. The entries tell it once they are loaded. */
  lastMessageRole?: LastMessageRole;
  /** The name of the session's folder. */
  readonly id: string;
  workspace: Workspace;
  runtimeBinding: SessionRuntimeBinding;
  name?: string;
  compactionCount: number;
  isFlagged: boolean;
  sessionSchemaVersion: number;
  connectionBinding: SessionBinding;
}

/** The one in-memory record of a session, which the session manager changes in place. */
export interface SessionInstance extends SessionStoredState, SessionRuntimeState {
  /** Whether `entries` is the whole transcript. */
  messagesLoaded: boolean;
  /** Whether `pendingInputs` includes the messages that were queued in an earlier run. */
  pendingInputsRestored: boolean;
  systemPromptPreset?: 'default' | 'mini';
  /** When the latest message of the user's own was sent or queued, on the session manager's clock. */
  userWroteAt?: number;
  entryExtensionsByUuid?: EntryExtensionsByUuid;
  /** Set when a turn is stopped, and cleared at the start of the next. */
  stopCause?: StopCause;
  /** Present while the agent is being created. */
  agentReady?: Promise<SessionRuntimeAgent>;
  /** The latest turn, also after it has settled. */
  currentTurn?: TurnHandle;
  /** Settles when the latest send or wake has started its turn, or has been queued or refused. */
  sendAdmission?: Promise<void>;
  /** Settles when every fork that is being made of it has its files. */
  forks?: Promise<void>;
  /** True from the end of a turn until the next queued message has its own, so that none overtakes it. */
  isQueueMoving?: boolean;
  /** The queued message that a skill's unmet precondition stopped, until the user runs it anyway or dismisses it. */
  heldBackSend?: PendingInput;
  /** The reply that a steered-in message cut short, until the engine has reported the rest of it. */
  overtakenReply?: { uuid: string; text: string };
  /** The name that was cut from the first message, which a generated title may replace. */
  initialTitle?: string;
  turnTracker?: TurnTracker;
  envOverrides?: Record<string, string>;
  /** The trace of an engine that was started ahead, until its first turn has joined it. */
  spareTrace?: SpanContext;
  agentCredentialSnapshot?: AgentCredentialSnapshot;
  /** The MCP server set last built for the session. */
  lastAdditionalServers?: AdditionalMcpServers;
  /** Those of the user's own MCP servers that its agent has been given, by key, and may still run. */
  givenUserServers?: Record<string, LocalMcpServerEntry>;
  lastCodeModeHiddenUserServerSignature?: string;
  debugDiagnostics?: SessionDebugDiagnostics;
  pendingBrowserWait?: {
    requestId: string;
    /** Whose page it is about. */
    agentId?: string;
    resolve(): void;
    reject(error: Error): void;
  } | null;
  pendingWakeAfterTurn?: boolean;
  /** The first message, kept until a title is generated from it. */
  pendingAiTitleMessage?: string;
  onboardingNextStepsHint?: string;
  chromeErrorWarned?: boolean;
  /** What its agent knows to be the notes of its task. */
  knownTaskNotes?: string;
  isAsyncOperationOngoing?: boolean;
  etlFailed?: TranscriptImportFailure;
}
