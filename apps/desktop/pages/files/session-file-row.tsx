/*
 * Draws one file or link as a row, with its tile, name, details and a few buttons that appear on
 * hover or keyboard focus. The large size serves files that stand alone on the page, the compact
 * one serves groups and the panel. Clicks on the row and its buttons share one set of gestures, so
 * a button appears only if the file allows its action. The sizes differ mainly in where the meta
 * text stands: at the right end, or among the details.
 */
import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { ExternalLink, FolderOpen, MessageSquare } from 'lucide-react';
import { fileManagerLabel } from '../platform/file-manager-label';
import { useFolderLabel } from '../platform/use-folder-label';
import { cn } from '../ui/cn';
import { IconButton } from '../ui/icon-button';
import { fileButtonProps, useFileGestures } from './file-gestures';
import { fileMetaText, isLink, openChatLabel, ownPath, sessionLabel } from './file-record';
import { FileTile } from './file-tile';
import { useChangeNote } from './use-change-note';

interface SessionFileRowProps {
  file: WorkspaceFileItem;
  size?: 'compact' | 'comfortable';
  showRelativeTime?: boolean;
  /**
   * Left out where the surroundings already show the chat. The row then has no button for it and
   * does not name it.
   */
  onNavigateToSession?: (sessionId: string) => void;
}

export function SessionFileRow({
  file,
  size = 'compact',
  showRelativeTime = true,
  onNavigateToSession,
}: SessionFileRowProps) {
  const gestures = useFileGestures(file);
  const large = size === 'comfortable';
  const buttonSize = large ? 'md' : 'sm';
  // The details and a large row's meta text share this style, so the two always match in size.
  const smallText = cn('text-muted-foreground', large ? 'text-xs' : 'text-2xs');
  const hasButtons = Boolean(gestures.open || onNavigateToSession);
  const folder = useFolderLabel(ownPath(file));
  // Undefined for a file without a later change, and then dropped from the details below.
  const changeNote = useChangeNote(file);
  // Computed once for both sizes, but shown in one place only: a large row has it at the right
  // end, a compact one within the details.
  const meta = fileMetaText(file, showRelativeTime);
  // The folder says more about where a file is, so the chat's name only fills in when there is
  // none. A compact row for a report in "books" can thus read "Changed 3 hours ago · books · 4
  // hours ago", and parts that are missing leave no stray separator.
  const place = folder || (onNavigateToSession && sessionLabel(file));
  // A compact row is often narrow, and its name needs the width. A long folder would push out what stands behind it.
  const details = [changeNote, place, !large && meta, file.summary].filter(Boolean).join(' · ');

  // The row's main button and the small ones are siblings, since buttons must not be nested. In a
  // compact row the small ones take no width until hover or focus, which leaves the room to the
  // name. They are hidden by opacity and width rather than removed, so the Tab key still reaches
  // them.
  return (
    <div className="group/file flex items-center rounded-lg pr-2 hover:bg-foreground/5">
      <button
        type="button"
        className="focus-ring flex min-w-0 flex-1 items-center gap-3 rounded-lg px-2 py-1.5 text-left"
        {...fileButtonProps(file, gestures)}
      >
        <FileTile file={file} large={large} />
        <span className="min-w-0">
          <span className={cn('wrap-anywhere line-clamp-2 font-medium', large ? 'text-base' : 'text-sm')}>
            {file.name}
          </span>
          {details && <span className={cn('wrap-anywhere line-clamp-3', smallText)}>{details}</span>}
        </span>
      </button>
      {/* A large row's meta text shares a cell with the buttons, so that it does not shift when they swap. */}
      <div className="grid shrink-0 items-center justify-items-end *:col-start-1 *:row-start-1">
        {large && (
          <span
            className={cn(
              smallText,
              hasButtons && 'group-hover/file:invisible group-has-focus-visible/file:invisible',
            )}
          >
            {meta}
          </span>
        )}
        <div
          className={cn(
            'flex opacity-0 group-hover/file:opacity-100 group-has-focus-visible/file:opacity-100',
            !large &&
              'w-0 overflow-hidden group-hover/file:w-auto group-has-focus-visible/file:w-auto group-has-focus-visible/file:overflow-visible',
          )}
        >
          {onNavigateToSession && (
            <IconButton
              label={openChatLabel(file)}
              size={buttonSize}
              onClick={() => onNavigateToSession(file.sessionId)}
            >
              <MessageSquare />
            </IconButton>
          )}
          {gestures.reveal && (
            <IconButton
              label={fileManagerLabel('Reveal in Finder')}
              size={buttonSize}
              onClick={gestures.reveal}
            >
              <FolderOpen />
            </IconButton>
          )}
          {isLink(file) && gestures.open && (
            <IconButton label="Open in browser" size={buttonSize} onClick={gestures.open}>
              <ExternalLink />
            </IconButton>
          )}
        </div>
      </div>
    </div>
  );
}
