/*
 * Draws the button of the files panel in its two states, one to open it with a file count and one
 * to close it; the caller holds the open state and picks which to render.
 */
import { PanelRight } from 'lucide-react';
import { memo } from 'react';
import { useSessionFiles } from '../../files/use-session-files';
import { IconButton } from '../../ui/icon-button';

interface ShowFilesButtonProps {
  workspaceId: string;
  sessionId: string;
  onClick: () => void;
}

/**
 * The memo only helps while onClick keeps its identity, so pass a stable callback.
 */
export const ShowFilesButton = memo(function ShowFilesButton({
  workspaceId,
  sessionId,
  onClick,
}: ShowFilesButtonProps) {
  const count = useSessionFiles(workspaceId, sessionId).files.length;
  // 0 files reads "Show files", 1 reads "Show 1 file" and 3 reads "Show 3 files".
  const label = count === 0 ? 'Show files' : `Show ${count} ${count === 1 ? 'file' : 'files'}`;
  return (
    <IconButton
      label={label}
      tooltip="Show files"
      aria-pressed={false}
      className="w-auto gap-1 px-1.5 text-xs tabular-nums"
      onClick={onClick}
    >
      <PanelRight />
      {count > 0 && count}
    </IconButton>
  );
});

export function HideFilesButton({ onClick }: { onClick: () => void }) {
  return (
    <IconButton label="Hide files" aria-pressed onClick={onClick}>
      <PanelRight />
    </IconButton>
  );
}
