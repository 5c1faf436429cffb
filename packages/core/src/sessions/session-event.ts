import type { AgentUsage } from '../agent/agent-event';
import type { FileAttachment } from '../files/file-attachment';
import type { WorkflowCard } from '../tools/workflow-cards';
import type { EntriesChange } from '../transcript/entries-change';
import type { SessionEntry } from '../transcript/session-entry';
import type { OstralUserPresentation } from '../transcript/user-presentation';
import type { PendingInput } from './pending-input';
import type {
  BrowserWaitScreenshot,
  PendingUserActionRequest,
  SessionPermissionRequest,
  SessionUserInputRequest,
} from './pending-user-action-request';
import type { SessionBinding } from './session-binding';
import type { SessionFieldsPatch, SessionTokenUsage } from './session-fields';
import type { SessionSnapshot } from './session-list-item';
import type {
  AuthElicitationView,
  BackgroundTask,
  SessionDebugDiagnostics,
  SessionStatus,
} from './session-runtime-projection';

export type SessionUpdatePatch =
  | {
      kind: 'session_state';
      state: string;
      currentStatus?: SessionStatus;
      lastMessageAt?: number;
      tokenUsage?: SessionTokenUsage;
      asyncOperationOngoing?: boolean;
    }
  | { kind: 'usage_update'; tokenUsage: AgentUsage }
  | { kind: 'session_replaced'; session: Omit<SessionSnapshot, 'entries'>; entries: EntriesChange }
  | { kind: 'session_deleted' }
  | { kind: 'pending_inputs'; pendingInputs: PendingInput[] }
  | { kind: 'pending_user_action_requests'; requests: PendingUserActionRequest[] }
  | { kind: 'request_user_input'; request: SessionUserInputRequest }
  | { kind: 'permission_request'; request: SessionPermissionRequest }
  | { kind: 'browser_wait_for_user'; requestId: string; reason: string; screenshot: BrowserWaitScreenshot }
  | { kind: 'metadata_flags'; patch: SessionFieldsPatch }
  | { kind: 'metadata_basics'; patch: SessionFieldsPatch }
  | { kind: 'connection_binding'; connectionBinding: SessionBinding }
  /** The composer's unsent text, as a window has just saved it. */
  | { kind: 'draft'; text: string }
  /** The drafts of the ids in `from` have become part of the composer's. */
  | { kind: 'draft_joined'; text: string; from: readonly string[] }
  | { kind: 'draft_files'; files: FileAttachment[] }
  | { kind: 'share_status'; sharedUrl: string | null; sharedId: string | null }
  | { kind: 'pending_auth_requests'; requests: AuthElicitationView[] }
  | { kind: 'pending_workflow_picker'; cards: WorkflowCard[] | null }
  | {
      kind: 'skill_precondition_failed';
      /** The message that is held back. */
      pendingInputId: string;
      skillSlugs: string[];
      missingSlugs: string[];
      missingCapabilities: string[];
    }
  | { kind: 'entry_ostral_presentation'; entryUuid: string; ostral: OstralUserPresentation }
  | { kind: 'debug_diagnostics'; diagnostics: SessionDebugDiagnostics }
  | { kind: 'background_task_upserted'; task: BackgroundTask }
  | { kind: 'background_task_removed'; taskId: string };

/** What the main process pushes to the windows of a session's workspace. `sessionId` is the session's own id. */
export type SessionEvent =
  /** `replaces` is the uuid under which the row, or the streamed text that it holds, has been shown so far. */
  | { type: 'transcript_entry'; sessionId: string; entry: SessionEntry; replaces?: string }
  | { type: 'text_delta'; sessionId: string; targetUuid: string; delta: string; parentToolUseId?: string }
  | { type: 'ostral_update'; sessionId: string; patch: SessionUpdatePatch };

export function buildTranscriptEntrySessionEvent(
  sessionId: string,
  entry: SessionEntry,
  replaces?: string,
): SessionEvent {
  return { type: 'transcript_entry', sessionId, entry, ...(replaces !== undefined && { replaces }) };
}
