import type { AgentUsage } from '../agent/agent-event';
import type { WorkflowCard } from '../tools/workflow-cards';
import type { PendingInput } from './pending-input';

/** A sub-agent or shell command that goes on running in the background. */
export interface BackgroundTask {
  id: string;
  type: 'agent' | 'shell';
  sourceCallId: string;
  toolUseId: string;
  startTime: number;
  elapsedSeconds: number;
  intent?: string;
}

/** A request to sign in to a connected app, or to open a page for a local MCP server, as the chat shows it. */
export interface AuthElicitationView {
  requestId: string;
  anchorSourceCallId?: string;
  sourceSlug: string;
  sourceName: string;
  displayName: string;
  displayIcon?: string;
  status: 'pending' | 'completed' | 'cancelled' | 'failed';
  error?: string;
  email?: string;
  workspace?: string;
  /** The host of the page that a local MCP server asks the user to open, while its tool call waits. */
  pageHost?: string;
  createdAt: number;
}

type QueryEvent = 'query_started' | 'query_reused';

export interface SessionDebugDiagnostics {
  queryStartedCount: number;
  queryReusedCount: number;
  lastQueryEvent?: QueryEvent;
  lastQueryAt?: number;
  lastCompactAt?: number;
  lastCompactBoundaryUuid?: string;
  compactPreTokens?: number;
  compactPostTokens?: number;
  firstQueryAfterCompact?: QueryEvent;
  usage?: AgentUsage & { contextInputTokens: number; lastUsageUpdateAt: number };
}

/** The agent's last status line. */
export interface SessionStatus {
  message: string;
  status?: string;
}

export interface StreamingText {
  /** The uuid that the finished entry will carry. */
  targetUuid: string;
  text: string;
  parentToolUseId?: string;
}

/** What the pages know of a session's running state. */
export interface SessionRuntimeProjection {
  /** "idle", "running", or another state that the agent engine reports. */
  sessionState: string;
  currentStatus?: SessionStatus;
  streaming: StreamingText | null;
  pendingInputs: PendingInput[];
  backgroundTasks: BackgroundTask[];
  debugDiagnostics?: SessionDebugDiagnostics;
  pendingWorkflowPicker?: WorkflowCard[];
  pendingAuthRequests?: AuthElicitationView[];
}
