import type { FileAttachmentType } from '../files/file-attachment';
import type { UnreadableReason } from './unreadable-reason';

/** An attachment that has been written into a session's folder. */
export interface StoredAttachment {
  id: string;
  type: FileAttachmentType;
  /** As the user knows it; not safe to use in a path. */
  name: string;
  mimeType: string;
  size: number;
  /** The size before an image was re-encoded. */
  originalSize?: number;
  storedPath: string;
  /** The session file reference of the stored file. */
  ref?: string;
  wasResized?: boolean;
  /** Of a scan in several pages, whose first alone is stored. */
  pageCount?: number;
  /** Where the user's own file is, of which this is a copy. */
  originalPath?: string;
  /** Of the user's own file, when they attached it. An older version that is put in its place has an earlier time. */
  modifiedAt?: number;
  /** A version that the agent can read: an office document as markdown, or a text in UTF-8. */
  markdownPath?: string;
  conversionFailed?: boolean;
  unreadable?: UnreadableReason;
}
