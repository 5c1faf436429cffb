/*
 * Builds the header of a preview: badges in the middle, actions and the close button at the right.
 * The bar handles only the arrangement, and the header above it decides which badges and buttons a
 * preview's data calls for.
 */
import { X } from 'lucide-react';
import type { CSSProperties, ReactNode } from 'react';
import { cn } from '../../ui/cn';
import { IconButton } from '../../ui/icon-button';
import { CopyButton } from '../frame/copy-button';
import { FilePathBadge } from './file-path-badge';
import { PreviewHeaderBadge, type PreviewTypeBadge } from './preview-header-badge';

interface PreviewHeaderBarProps {
  children?: ReactNode;
  onClose?: () => void;
  rightActions?: ReactNode;
  height?: number;
  className?: string;
  style?: CSSProperties;
}

export function PreviewHeaderBar({
  children,
  onClose,
  rightActions,
  height = 50,
  className,
  style,
}: PreviewHeaderBarProps) {
  // The two outer columns grow equally and have the same least width, which keeps the badges
  // centred while there is room. A height in `style` wins over `height`.
  return (
    <div className={cn('flex shrink-0 items-center gap-2 px-3', className)} style={{ height, ...style }}>
      <div className="min-w-17.5 flex-1" />
      <div className="titlebar-no-drag flex min-w-0 items-center gap-2">{children}</div>
      <div className="titlebar-no-drag flex flex-1 justify-end">
        <div className="flex min-w-17.5 items-center justify-end gap-1">
          {rightActions}
          {onClose && (
            <IconButton label="Close" tooltip="Close (Esc)" onClick={() => onClose()}>
              <X />
            </IconButton>
          )}
        </div>
      </div>
    </div>
  );
}

export interface PreviewHeaderProps {
  onClose: () => void;
  typeBadge?: PreviewTypeBadge;
  /** Wins over `title`. */
  filePath?: string;
  title?: string;
  /**
   * Makes the title badge a button. It has no effect when `filePath` is shown instead.
   */
  onTitleClick?: () => void;
  /**
   * Shown beside either the path or the title.
   */
  subtitle?: string;
  headerActions?: ReactNode;
  /** The text that the "Copy all" button offers. */
  copyContent?: string;
  /** The same as a document takes it. */
  copyHtml?: () => Promise<string>;
}

export function PreviewHeader({
  onClose,
  typeBadge,
  filePath,
  title,
  onTitleClick,
  subtitle,
  headerActions,
  copyContent,
  copyHtml,
}: PreviewHeaderProps) {
  // An empty text still gets its copy button, as only `undefined` leaves it out. The caller's own
  // actions follow it.
  const actions = (
    <>
      {copyContent !== undefined && <CopyButton content={copyContent} toHtml={copyHtml} title="Copy all" />}
      {headerActions}
    </>
  );
  // The path badge has its own menu, so `onTitleClick` goes only to the title. Without a handler
  // the title is static text.
  return (
    <PreviewHeaderBar height={48} onClose={onClose} rightActions={actions}>
      {typeBadge && <PreviewHeaderBadge {...typeBadge} />}
      {filePath && <FilePathBadge filePath={filePath} />}
      {!filePath && title && <PreviewHeaderBadge label={title} onClick={onTitleClick} shrinkable />}
      {subtitle && <PreviewHeaderBadge label={subtitle} />}
    </PreviewHeaderBar>
  );
}
