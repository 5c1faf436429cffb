/** A chip drawn over a range of a message's text, such as a mention. */
export interface ContentBadge {
  /** "source" is a connected app; "context" is a block the application put in front of the user's words. */
  type: 'source' | 'skill' | 'file' | 'folder' | 'command' | 'context';
  label: string;
  /** The badge is valid only while the text in its range equals this. */
  rawText: string;
  /** In UTF-16 code units; `end` is exclusive. */
  start: number;
  end: number;
  iconDataUrl?: string;
  filePath?: string;
  /** Shown instead of `label` on a context badge. */
  collapsedLabel?: string;
}
