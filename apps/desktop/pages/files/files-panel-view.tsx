/*
 * Shows a list of files as a side panel, or without a frame inside another column. Both variants
 * share one scrolling list, whose body is either the rows or a message about loading, an error or
 * an empty chat. The data comes in through the props, and nothing is fetched here.
 */
import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { X } from 'lucide-react';
import { IconButton } from '../ui/icon-button';
import { NoiseFade } from '../ui/noise';
import { FilesEmptyState } from './files-empty-state';
import { SessionFileRow } from './session-file-row';

interface FilesPanelViewProps {
  files: WorkspaceFileItem[];
  loading: boolean;
  error?: string;
  /** "embedded" has no header and fills the column that it is placed in. */
  variant?: 'standalone' | 'embedded';
  onClose?: () => void;
}

function PanelBody({ files, loading, error, variant }: FilesPanelViewProps) {
  const className = variant === 'embedded' ? 'border-0' : undefined;
  // Files that are already there stay visible while they are loaded again, so the list does not
  // flicker.
  if (loading && files.length === 0) return <FilesEmptyState text="Loading..." className={className} />;
  // An error takes the place of the rows, even if there are files.
  if (error) return <FilesEmptyState text={error} tone="error" className={className} />;
  if (files.length === 0)
    return <FilesEmptyState text="No files from this chat yet." className={className} />;
  // No way to the chat is passed on, so these rows show neither its name nor a button for it.
  return files.map((file) => <SessionFileRow key={file.id} file={file} />);
}

export function FilesPanelView(props: FilesPanelViewProps) {
  const { files, variant, onClose } = props;
  // min-h-0 lets this part shrink below the height of its content, without which it would not
  // scroll in the flex column.
  const list = (
    <div className="relative min-h-0 flex-1 overflow-y-auto p-2">
      <PanelBody {...props} />
    </div>
  );
  if (variant === 'embedded') {
    return (
      <div className="relative flex h-full min-h-0 flex-1 flex-col">
        <NoiseFade height={96} />
        {list}
      </div>
    );
  }
  return (
    <aside className="flex h-full w-80 shrink-0 flex-col border-l">
      <header className="flex h-[50px] shrink-0 items-center gap-2 pr-3 pl-4">
        <h2 className="font-semibold">Files</h2>
        {files.length > 0 && <span className="text-muted-foreground tabular-nums">{files.length}</span>}
        <IconButton label="Close files panel" className="ml-auto" onClick={onClose}>
          <X />
        </IconButton>
      </header>
      {list}
    </aside>
  );
}
