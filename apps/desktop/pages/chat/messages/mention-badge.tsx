/*
 * Draws the badges of a user's message in two forms: a small button within the text, and a larger
 * chip that stands apart from it. Both prefer the collapsed label to the full one.
 */
import type { ContentBadge } from '@ostral/core/transcript/content-badge';

/**
 * Shown where a badge brings no icon of its own. A new badge type needs a mark here.
 */
const TYPE_MARKS = { skill: '*', command: '/', context: 'C', source: '@', file: '+', folder: '+' };

export function MentionBadge({
  badge,
  onFileClick,
}: {
  badge: ContentBadge;
  onFileClick?: (path: string) => void;
}) {
  const { type, iconDataUrl, filePath } = badge;
  // Only a file or folder with a path, and with a handler to take it, can be opened. Otherwise
  // this is undefined, which also disables the button.
  const open =
    (type === 'file' || type === 'folder') && filePath && onFileClick
      ? () => onFileClick(filePath)
      : undefined;
  return (
    <button
      type="button"
      disabled={!open}
      title={filePath}
      className="focus-ring mx-0.5 inline-flex h-5.5 -translate-y-px select-text items-center gap-1 rounded-[5px] bg-card px-1.5 align-middle text-xs shadow-minimal enabled:hover:underline disabled:cursor-default"
      onClick={open}
    >
      {iconDataUrl ? (
        <img src={iconDataUrl} alt="" className="size-3 select-none rounded-xs" />
      ) : (
        <span
          aria-hidden
          className="flex size-3 select-none items-center justify-center text-muted-foreground"
        >
          {TYPE_MARKS[type]}
        </span>
      )}
      <span className="max-w-50 truncate">{badge.collapsedLabel ?? badge.label}</span>
    </button>
  );
}

/**
 * Has no mark to fall back on: without an icon, the label stands alone.
 */
export function StandaloneBadgeChip({ badge }: { badge: ContentBadge }) {
  return (
    <span className="inline-flex h-7 items-center gap-1.5 rounded-lg bg-card px-2.5 text-muted-foreground shadow-minimal">
      {badge.iconDataUrl && <img src={badge.iconDataUrl} alt="" className="size-3.5 rounded-xs" />}
      {badge.collapsedLabel ?? badge.label}
    </span>
  );
}
