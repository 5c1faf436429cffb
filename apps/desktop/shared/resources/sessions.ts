import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { CreateSessionOptions } from '@ostral/core/sessions/create-session-options';
import type { SessionCommand, SessionCommandResult } from '@ostral/core/sessions/session-command';
import type { SessionListItem, SessionSnapshot } from '@ostral/core/sessions/session-list-item';

/** A page cannot tie a session to an automation. */
export type RendererCreateSessionOptions = Omit<CreateSessionOptions, 'triggeredBy'>;

export interface SessionHydrationPayload {
  sessions: SessionListItem[];
  /** Composer drafts by session id. */
  drafts: Record<string, string>;
  /** The files on them. */
  draftFiles?: Record<string, FileAttachment[]>;
}

export interface FetchedSession extends SessionSnapshot {
  /** Set when `entries` is only the end of the transcript. */
  isCutShort?: true;
}

/** Without a `workspaceId`, `bootstrap` and `list` answer the sessions of every workspace. */
export interface SessionsResource {
  bootstrap: { params: { workspaceId?: string }; result: SessionHydrationPayload };
  list: { params: { workspaceId?: string }; result: SessionListItem[] };
  /** With `maxEntries`, a longer transcript is cut to its newest entries. */
  get: { params: { sessionId: string; maxEntries?: number }; result: FetchedSession | null };
  create: {
    params: { workspaceId: string; options?: RendererCreateSessionOptions | null };
    result: SessionSnapshot;
  };
  delete: { params: { sessionId: string }; result: void };
  /** `SessionCommandResult<Type>` narrows the result to one command's. */
  update: { params: { sessionId: string; command: SessionCommand }; result: SessionCommandResult };
}
