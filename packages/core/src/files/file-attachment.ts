const MIB = 1024 * 1024;

export type FileAttachmentType = 'image' | 'pdf' | 'office' | 'text';

/**
 * What people write in, they go on with under its name. Scanners and cameras give that to another picture or PDF. A result of
 * the agent, which has no type, counts as written in.
 */
export const isWrittenIn = (type: FileAttachmentType | undefined): boolean =>
  type !== 'image' && type !== 'pdf';

/** A file that has been read for a message but not yet stored in a session. */
export interface FileAttachment {
  type: FileAttachmentType;
  /** Absolute where the user's own file is known. */
  path: string;
  name: string;
  mimeType: string;
  /** Bytes on disk. */
  size: number;
  /** Of the user's own file, when it was read. */
  modifiedAt?: number;
  /** The whole file, unless it is `keptAs`. */
  base64?: string;
  /** A pasted text, which has no file. */
  text?: string;
  /** A 200 by 200 PNG preview. */
  thumbnailBase64?: string;
  /** Under what name the main process keeps the content. */
  keptAs?: string;
}

export const FILE_ATTACHMENT_LIMITS = {
  MAX_FILE_SIZE: 20 * MIB,
  /** Higher, because an image is scaled down before it is stored. */
  MAX_RAW_IMAGE_FILE_SIZE: 100 * MIB,
} as const;

/** What a stored image is re-encoded to fit. */
export const IMAGE_LIMITS = {
  MAX_SIZE: 5 * MIB,
  MAX_DIMENSION: 8000,
  OPTIMAL_EDGE: 1568,
  JPEG_QUALITY_HIGH: 90,
  JPEG_QUALITY_FALLBACK: 75,
} as const;
