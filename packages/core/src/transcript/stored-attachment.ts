import type { FileAttachmentType } from '../files/file-attachment';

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
  /** The markdown version of an office document. */
  markdownPath?: string;
  conversionFailed?: boolean;
}
