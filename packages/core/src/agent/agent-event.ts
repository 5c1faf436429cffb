import type { TypedError } from './typed-error';

export interface AgentUsage {
  /** The context size of the latest main-agent request: uncached, cache-read and cache-creation tokens. */
  inputTokens: number;
  rawInputTokens?: number;
  cacheReadTokens?: number;
  cacheCreationTokens?: number;
  contextInputTokens?: number;
  contextMaxTokens?: number;
}

export interface GoalStatus {
  condition: string;
  met: boolean;
  /** The report announces a new goal. */
  sentinel?: boolean;
  reason?: string;
  iterations?: number;
  durationMs?: number;
  tokens?: number;
  timestamp?: string;
}

export type Reachability = 'reachable' | 'unreachable' | 'unknown';

export type IdleTimeoutCause =
  | 'waiting_for_user'
  | 'provider_stream_idle'
  | 'local_network_error'
  | 'sdk_crash'
  | 'tool_hung'
  | 'model_idle_timeout'
  | 'unknown_timeout';

/** What happened to the engine process, for diagnostics. It never ends a turn by itself. */
export interface SdkLifecycleEvent {
  type: 'sdk_lifecycle';
  event: 'query_started' | 'query_reused' | 'query_iterator_done' | 'query_error' | 'idle_timeout';
  runtimeSessionId?: string;
  lastSdkMessageType?: string;
  lastSdkMessageSubtype?: string;
  lastAgentEventType?: string;
  errorName?: string;
  errorMessage?: string;
  lastEventAgeMs?: number;
  idleTimeoutMs?: number;
  idleActualMs?: number;
  idleTimeoutCause?: IdleTimeoutCause;
  idleTimeoutEvidenceKeys?: string[];
  idleTimeoutReachability?: Reachability;
  activeToolName?: string;
  activeToolUseId?: string;
}

/**
 * Everything an agent reports to its host. Optional fields are left out, never null.
 * `parentToolUseId` names the sub-agent call under which the text or tool ran, and `uuid` the row of the engine's
 * transcript that holds the text, call or result, as soon as the engine has said it.
 */
export type AgentEvent =
  /** A text that is still streaming by now broke off with its connection, and is written anew. */
  | { type: 'reply_started' }
  | { type: 'text_delta'; text: string; parentToolUseId?: string }
  /** `isIntermediate`: the model stopped to call tools, so more of the same turn follows. */
  | { type: 'text_complete'; text: string; uuid?: string; isIntermediate?: boolean; parentToolUseId?: string }
  /** A second event for the same `toolUseId` is an update that carries the full input. */
  | {
      type: 'tool_start';
      toolName: string;
      toolUseId: string;
      uuid?: string;
      input: Record<string, unknown>;
      parentToolUseId?: string;
    }
  | {
      type: 'tool_result';
      toolUseId: string;
      uuid?: string;
      toolName?: string;
      result: string;
      /** What the result says, where `result` is the JSON of a list that may hold pictures as well. */
      text?: string;
      isError: boolean;
      input?: Record<string, unknown>;
      parentToolUseId?: string;
    }
  | { type: 'task_progress'; toolUseId: string; elapsedSeconds: number }
  | { type: 'task_backgrounded'; toolUseId: string; taskId: string; intent?: string }
  | { type: 'shell_backgrounded'; toolUseId: string; shellId: string; intent?: string; command?: string }
  | { type: 'shell_killed'; shellId: string }
  | {
      type: 'task_notification';
      taskId: string;
      /** Absent when the engine no longer knows the call, as after a resume. */
      originToolUseId?: string;
      status: string;
      outputFile: string;
      summary: string;
      usage?: { totalTokens: number; toolUses: number; durationMs: number };
      skipTranscript?: boolean;
    }
  /** "running", "idle", or any other state the engine reports. */
  | { type: 'session_state'; state: string }
  | { type: 'system_status'; status: 'compacting' | 'requesting'; message: string }
  | {
      type: 'compact_boundary';
      message: string;
      uuid: string;
      compactMetadata: { trigger?: string; preTokens?: number; postTokens?: number; durationMs?: number };
    }
  | { type: 'usage_update'; usage: AgentUsage }
  /** The subscription serves no model until then. */
  | { type: 'limit_reached'; until: number }
  | { type: 'user_message_received'; uuid: string }
  | ({ type: 'goal_status'; uuid?: string } & GoalStatus)
  | { type: 'typed_error'; error: TypedError }
  | { type: 'error'; message: string }
  | { type: 'info'; message: string }
  | SdkLifecycleEvent;

export type AgentEventOf<Type extends AgentEvent['type']> = Extract<AgentEvent, { type: Type }>;
