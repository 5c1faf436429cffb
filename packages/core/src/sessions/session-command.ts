import type { FileAttachment } from '../files/file-attachment';
import type { EffortLevel } from '../models/effort';
import type { AuthRequestResult } from './auth-request';
import type { SessionSnapshot } from './session-list-item';

/** One change to a session. Where a member is optional, leaving it out clears the setting. */
export type SessionCommand =
  | { type: 'flag' }
  | { type: 'unflag' }
  | { type: 'archive' }
  | { type: 'unarchive' }
  | { type: 'rename'; name: string }
  | { type: 'markRead' }
  | { type: 'markUnread' }
  | { type: 'setEffort'; effort?: EffortLevel }
  | { type: 'setContextWindowBeforeCompaction'; value?: number | null }
  | { type: 'setImageModel'; model: string }
  | { type: 'updateWorkingDirectory'; dir: string }
  | { type: 'setLabel'; label?: string | null }
  | { type: 'setProject'; projectId?: string | null }
  | { type: 'setHidden'; hidden: boolean }
  | { type: 'pendingInputPromoteNow'; pendingInputId: string }
  | { type: 'pendingInputDelete'; pendingInputId: string }
  | { type: 'showInFinder' }
  | { type: 'copyPath' }
  | { type: 'shareToViewer' }
  | { type: 'updateShare' }
  | { type: 'revokeShare' }
  | ({ type: 'completeAuth' } & Omit<AuthRequestResult, 'email' | 'workspace'>)
  | { type: 'refreshTitle' }
  | { type: 'refreshDescription' }
  | { type: 'setSchedule'; scheduledAt: number | null }
  | { type: 'setConnection'; connectionSlug: string }
  | { type: 'forkAtMessage'; messageUuid: string };

/** A command that was understood and turned down. Pages show `error` as it stands. */
export interface CommandRefusal {
  success: false;
  error: string;
}

/** A revoked share has no `url`. */
export type ShareResult = { success: true; url?: string } | CommandRefusal;
export type TitleResult = { success: true; title: string } | CommandRefusal;
export type DescriptionResult = { success: true; description?: string } | CommandRefusal;

interface CommandAnswers {
  copyPath: { success: true; path: string } | { success: false };
  shareToViewer: ShareResult;
  updateShare: ShareResult;
  revokeShare: ShareResult;
  refreshTitle: TitleResult;
  refreshDescription: DescriptionResult;
  forkAtMessage: SessionSnapshot;
  /** Its files, or null for a message that has left the queue already. */
  pendingInputDelete: FileAttachment[] | null;
}

/** What a command answers: null, unless it is one of the few with something to tell. */
export type SessionCommandResult<Type extends SessionCommand['type'] = SessionCommand['type']> =
  Type extends keyof CommandAnswers ? CommandAnswers[Type] : null;
