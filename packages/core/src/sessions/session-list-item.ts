import type { SessionEntry } from '../transcript/session-entry';
import type { PendingUserActionRequest } from './pending-user-action-request';
import type { LastMessageRole, SessionFields } from './session-fields';
import type { SessionRuntimeProjection } from './session-runtime-projection';

export interface TranscriptImportFailure {
  cause: string;
  failedAt: number;
}

/** One session as the pages receive it. */
export interface SessionListItem extends Omit<SessionFields, 'todoTaskId' | 'fileVersions'> {
  id: string;
  name?: string;
  /** Other ids under which old links may name this session. */
  legacyRouteHandles?: string[];
  /** The slug of a bound or preferred connection. */
  llmConnection?: string;
  lastMessageRole?: LastMessageRole;
  lastFinalMessageId?: string;
  workspaceId: string;
  workspaceName: string;
  /** Whether the agent works on a task, whose screens lead to the chat. */
  isTaskChat?: boolean;
  /** Empty, except in a snapshot. */
  entries: SessionEntry[];
  runtime: SessionRuntimeProjection;
  pendingUserActionRequests: PendingUserActionRequest[];
  etlFailed?: TranscriptImportFailure;
}

/** An opened session: the list item with its transcript. */
export interface SessionSnapshot extends SessionListItem {
  sessionFolderPath: string;
}

export function legacySessionRouteHandles(session: {
  id: string;
  legacyRouteHandles?: readonly string[];
}): string[] {
  return [...new Set(session.legacyRouteHandles)].filter((handle) => handle && handle !== session.id);
}
