/*
 * Shows the pictures of one section as a grid of square tiles. The whole tile is a button with the
 * file's usual gestures, and a caption with name, change note and chat appears over it on hover or
 * keyboard focus. The caption and the button for the file's folder lie beside the main button in
 * the markup, not within it, as HTML does not allow nested buttons.
 */
import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { FolderOpen, ImageIcon } from 'lucide-react';
import { fileManagerLabel } from '../platform/file-manager-label';
import { cn } from '../ui/cn';
import { IconButton } from '../ui/icon-button';
import { fileButtonProps, useFileGestures } from './file-gestures';
import { openChatLabel, sessionLabel } from './file-record';
import { FilesSection, type FilesSectionProps } from './files-section';
import { PictureThumbnail } from './picture-thumbnail';
import { useChangeNote } from './use-change-note';

/**
 * Hidden by opacity alone, so the buttons can still be reached with the Tab key, and that focus
 * then makes them visible. The group is named "tile" so that a group further out does not trigger
 * it.
 */
const SHOWN_ON_HOVER =
  'absolute opacity-0 transition-opacity group-hover/tile:opacity-100 group-has-focus-visible/tile:opacity-100';

function ImageGridTile({
  file,
  onNavigateToSession,
}: { file: WorkspaceFileItem } & Pick<FilesSectionProps, 'onNavigateToSession'>) {
  // Whether the file can be shown in its folder is decided here: without gestures.reveal the tile
  // has no such button.
  const gestures = useFileGestures(file);
  const changeNote = useChangeNote(file);
  // The caption covers part of the picture but lets clicks through to the button below it. Only
  // the chat's name takes pointer events back, so a click there leads to the chat and does not
  // open the file.
  return (
    <div className="group/tile relative">
      <button
        type="button"
        aria-label={file.name}
        className="focus-ring flex aspect-square w-full items-center justify-center overflow-hidden rounded-xl bg-muted text-muted-foreground"
        {...fileButtonProps(file, gestures)}
      >
        <PictureThumbnail
          file={file}
          boxClassName="flex size-full items-center justify-center"
          className="size-full"
          fallback={<ImageIcon className="size-7" />}
        />
      </button>
      <div
        className={cn(
          SHOWN_ON_HOVER,
          'pointer-events-none inset-x-0 bottom-0 rounded-b-xl bg-linear-to-t from-black/75 to-transparent px-2.5 pt-8 pb-2 text-white',
        )}
      >
        <div className="truncate font-medium text-xs">{file.name}</div>
        {changeNote && <div className="text-2xs text-white/80">{changeNote}</div>}
        <button
          type="button"
          title={openChatLabel(file)}
          className="focus-ring pointer-events-auto block max-w-full truncate rounded-sm text-2xs text-white/80 hover:underline"
          onClick={() => onNavigateToSession(file.sessionId)}
        >
          {sessionLabel(file)}
        </button>
      </div>
      {gestures.reveal && (
        <IconButton
          label={fileManagerLabel('Reveal in Finder')}
          className={cn(SHOWN_ON_HOVER, 'top-2 right-2 bg-card shadow-minimal hover:bg-card')}
          onClick={gestures.reveal}
        >
          <FolderOpen />
        </IconButton>
      )}
    </div>
  );
}

/**
 * onScopeToSession is not among the props, so unlike the list, the grid offers no filter by chat.
 */
export function ImageGridSection({ label, files, onNavigateToSession }: FilesSectionProps) {
  return (
    <FilesSection label={label} count={files.length}>
      <div className="grid grid-cols-2 gap-2 px-2 sm:grid-cols-3 md:grid-cols-4">
        {files.map((file) => (
          <ImageGridTile key={file.id} file={file} onNavigateToSession={onNavigateToSession} />
        ))}
      </div>
    </FilesSection>
  );
}
