import type { SessionFileRef } from '../transcript/session-file-ref';
import type { FileAttachmentType } from './file-attachment';

/** A file or link that was attached to a session or produced in it. */
export interface WorkspaceFileItem {
  id: string;
  /** Files that the agent wrote count as "work_result_file". */
  source: 'attached' | 'work_result_file' | 'work_result_link';
  name: string;
  mimeType: string;
  attachmentType: FileAttachmentType | 'unknown';
  /** Attached files only. */
  size?: number;
  /** Absent for links. */
  storedPath?: string;
  /** Where the user's own file is, of which the session has a copy. */
  originalPath?: string;
  sessionRef?: SessionFileRef;
  /** The markdown version of an attached document. */
  markdownPath?: string;
  url?: string;
  /** The service that a link leads to, or its host. */
  serviceLabel?: string;
  title?: string;
  summary?: string;
  attachedAt: number;
  /** Another session has written or presented the same file since, which may say something else by now. */
  isListedAgain?: true;
  sessionId: string;
  sessionName?: string;
  sessionPreview?: string;
  projectId?: string;
}
