/** A button on an error or notice row. */
export interface EntryAction {
  key: string;
  label: string;
  action?: string;
  command?: string;
}

export interface CompactMetadata {
  pre_tokens?: number;
  post_tokens?: number;
  duration_ms?: number;
  preserved_segment?: unknown;
  [field: string]: unknown;
}

interface TaskContractFields {
  title: string;
  description: string;
  goalCondition: string;
}

interface ActionCardFields {
  action_card_id: string;
  action_kind: string;
  /** Whom the card is for, and about what. Absent in older rows. */
  title?: string;
}

/** The fields of each kind of system row. Of the engine's own rows only those that are read are listed. */
export interface SystemEntryFields {
  task_notification: {
    taskId?: string;
    /** The spelling in rows read back from the engine's transcript. */
    task_id?: string;
    originToolUseId?: string;
    status?: string;
    outputFile?: string;
    summary?: string;
    usage?: { totalTokens?: number; toolUses?: number; durationMs?: number };
  };
  task_started: { task_id?: string; description?: string };
  task_progress: { task_id?: string };
  task_updated: { task_id?: string };
  compact_boundary: { compact_metadata?: CompactMetadata };
  init: unknown;
  status: unknown;
  permission_denied: { tool_name?: string; decision_reason?: string; message?: string };
  api_error: unknown;
  goal_status: {
    goalKind: 'set' | 'complete' | 'check';
    condition: string;
    reason?: string;
    iterations?: number;
    durationMs?: number;
    tokens?: number;
  };
  action_card_resolution: ActionCardFields &
    (
      | {
          resolution: 'executed';
          executed_at: string;
          awaitedReplyNote?: string;
          callId?: string;
        }
      | { resolution: 'dismissed'; dismissed_at: string; isUnconfirmed?: boolean }
    ) & {
      changedByUser?: string[];
      /** What went out, or would have: its addresses and files, and its text. Absent in older rows. */
      header?: string;
      message?: string;
    };
  /** `outcome` is "timeout" when the waiting window elapsed, otherwise what the backend reported. */
  awaited_reply_resolution: ActionCardFields & { outcome: string; body?: string };
  task_contract_confirmation: { requestId: string } & TaskContractFields;
  /** `decision` is "confirm" or a request to revise. */
  task_contract_confirmation_resolution: {
    requestId: string;
    decision: string;
  } & Partial<TaskContractFields>;
  ostral_error: {
    message: string;
    errorCode?: string;
    errorTitle?: string;
    actions?: EntryAction[];
    details?: string[];
  };
  ostral_notice: {
    message: string;
    /** Rows converted from the oldest session format keep that format's word. */
    level: 'info' | 'warning' | 'error' | (string & {});
    actions?: EntryAction[];
  };
  ostral_plan_resolution: { plan_text: string };
}

export type SystemSubtype = keyof SystemEntryFields;

interface SystemSubtypeMeta {
  /** Undelivered rows are rendered into the context of the next turn. */
  feedToModel: boolean;
  /** "on_hook": the code that creates the row may ask for a turn that has no user row. */
  wakesAgent: false | 'on_hook';
}

const DISPLAY_ONLY: SystemSubtypeMeta = { feedToModel: false, wakesAgent: false };
const TELLS_THE_AGENT: SystemSubtypeMeta = { feedToModel: true, wakesAgent: 'on_hook' };

/** A system row whose subtype is not listed here is dropped when a transcript is read back. */
export const SYSTEM_SUBTYPE_META: Readonly<Record<SystemSubtype, SystemSubtypeMeta>> = {
  // The engine hands the results of background tasks to the model itself.
  task_notification: DISPLAY_ONLY,
  task_started: DISPLAY_ONLY,
  task_progress: DISPLAY_ONLY,
  task_updated: DISPLAY_ONLY,
  compact_boundary: DISPLAY_ONLY,
  init: DISPLAY_ONLY,
  status: DISPLAY_ONLY,
  permission_denied: DISPLAY_ONLY,
  api_error: DISPLAY_ONLY,
  goal_status: DISPLAY_ONLY,
  action_card_resolution: TELLS_THE_AGENT,
  awaited_reply_resolution: TELLS_THE_AGENT,
  task_contract_confirmation: DISPLAY_ONLY,
  task_contract_confirmation_resolution: DISPLAY_ONLY,
  ostral_error: DISPLAY_ONLY,
  ostral_notice: DISPLAY_ONLY,
  ostral_plan_resolution: DISPLAY_ONLY,
};

export function isSystemSubtype(subtype: unknown): subtype is SystemSubtype {
  return typeof subtype === 'string' && Object.hasOwn(SYSTEM_SUBTYPE_META, subtype);
}

export function isWakesAgentSubtype(subtype: string): boolean {
  return isSystemSubtype(subtype) && SYSTEM_SUBTYPE_META[subtype].wakesAgent !== false;
}
