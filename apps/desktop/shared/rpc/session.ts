import type { PermissionResponse } from '@ostral/core/agent/permission-request';
import type { UserInputResponse } from '@ostral/core/agent/user-input-request';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import type { SendMessageOptions } from '@ostral/core/sessions/pending-input';
import type { SessionSearchReply } from '@ostral/core/sessions/session-search-result';
import type { UsageStats } from '@ostral/core/sessions/usage-stats';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';

/** The send options that a page may set. */
export type RendererSendMessageOptions = Pick<
  SendMessageOptions,
  'ultrathinkEnabled' | 'skillSlugs' | 'badges' | 'priority' | 'onboardingNextSteps' | 'missingFiles'
>;

/** An entry of a session's folder; `path` is absolute. */
export type SessionFileNode =
  | { name: string; path: string; type: 'file'; size: number }
  | { name: string; path: string; type: 'directory'; children: SessionFileNode[] };

export interface BackgroundWorkResult {
  success: boolean;
  error?: string;
}

/** "missing" means not attempted yet, or that there was nothing to upload. */
export type ArtifactUploadState = 'missing' | 'uploaded' | 'failed';

export interface BugReportReceipt {
  reportId: string;
  sessionArchiveState: ArtifactUploadState;
  sdkTranscriptState: ArtifactUploadState;
}

type Session = { sessionId: string };
type Prompt = Session & { requestId: string };

/** The work was handed over; what comes of it arrives as session events. */
type Started = { started: true };

/** A `sessionId` is the session's own id or that of its engine session. Answers to prompts give false when stale. */
export interface SessionRpc {
  'session.sendMessage': {
    params: Session & {
      message: string;
      attachments?: FileAttachment[];
      storedAttachments?: StoredAttachment[];
      options?: RendererSendMessageOptions;
      workspaceId?: string;
    };
    result: Started;
  };
  'session.retryPreconditionFailure': { params: Session & { workspaceId?: string }; result: Started };
  'session.dismissPreconditionFailure': {
    params: Session & { workspaceId?: string };
    /** `message` is what was held back, which is in the chat's draft again with its `files`. */
    result: { dismissed: true; message?: string; files?: FileAttachment[] };
  };
  /** A silent stop leaves no notice and goes on with the queue. */
  'session.cancel': { params: Session & { silent?: boolean }; result: void };
  'session.retryLastMessage': { params: Session; result: Started };

  'session.backgroundTasks': {
    params: Session & { toolUseId?: string };
    result: BackgroundWorkResult & { backgrounded: boolean };
  };
  'session.killShell': { params: Session & { shellId: string }; result: BackgroundWorkResult };
  'session.stopTask': { params: Session & { taskId: string }; result: BackgroundWorkResult };

  'session.respondToUserInput': { params: Prompt & { response: UserInputResponse }; result: boolean };
  'session.continueBrowserWaitForUser': { params: Prompt; result: boolean };
  'session.openBrowserWaitChromeTab': { params: Prompt; result: boolean };
  'session.refuseRequest': { params: Prompt; result: boolean };
  'session.openAuthRequestPage': { params: Prompt; result: boolean };
  'session.respondToPermissionRequest': { params: Session & PermissionResponse; result: boolean };

  'session.getModel': { params: Session; result: string | null };
  /** Without a model the session follows its connection's default. */
  'session.setModel': {
    params: Session & { workspaceId: string; model?: string | null; connection?: string };
    result: null;
  };

  'session.getFiles': { params: Session; result: SessionFileNode[] };
  /** The chat's copy of the user's file at a path where pages may not look, as long as that file is there, and its time. */
  'session.findCopy': {
    params: Session & { path: string };
    result: { ref: string; isCurrent: boolean; modifiedAt: number } | null;
  };
  'session.getNotes': { params: Session; result: string };
  'session.setNotes': { params: Session & { content: string }; result: null };
  /** One folder is watched at a time, for all windows. */
  'session.watchFiles': { params: Session; result: null };
  'session.unwatchFiles': { params: void; result: null };

  'session.getDraft': { params: Session; result: string | null };
  /** Refuses an empty text: delete the draft instead. */
  'session.setDraft': { params: Session & { text: string }; result: null };
  'session.deleteDraft': { params: Session; result: null };
  /** Answers what the content is `keptAs`. It is not sent again. */
  'session.keepDraftFile': { params: { file: FileAttachment }; result: string };
  /** All files on the unsent message, each of them kept. */
  'session.setDraftFiles': { params: Session & { files: FileAttachment[] }; result: null };

  'session.getUsageStats': { params: void; result: UsageStats };
  /** The first answer comes at once. One that `goesOn` waits until more texts have been read. */
  'session.search': {
    params: { query: string; workspaceId: string; goesOn?: boolean };
    result: SessionSearchReply;
  };
  /** With a `sessionId`, only that session's files. */
  'session.listFiles': {
    params: { workspaceId: string; sessionId?: string };
    result: { files: WorkspaceFileItem[] };
  };
  /** Submitting the same description again resumes a report that failed half-way. */
  'session.submitBugReport': { params: Session & { description: string }; result: BugReportReceipt };
}
