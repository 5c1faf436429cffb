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

/** The badges of a text that were found in two ways, each once. */
export function mergeContentBadges(
  existing: readonly ContentBadge[],
  added: readonly ContentBadge[],
): ContentBadge[] {
  const keyOf = ({ type, start, end, rawText }: ContentBadge) => [type, start, end, rawText].join(':');
  const present = new Set(existing.map(keyOf));
  return [...existing, ...added.filter((badge) => !present.has(keyOf(badge)))];
}
