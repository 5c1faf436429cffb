/*
 * The two faces of the button for a session's files: one to show them, with their number, and one
 * to hide them.
 */
import { PanelRight } from 'lucide-react';
import { useChatFiles } from '../../files/use-chat-files';
import type { SessionListMeta } from '../../stores/session/session-list-meta';
import { IconButton } from '../../ui/icon-button';

export function ShowFilesButton({ session, onClick }: { session: SessionListMeta; onClick: () => void }) {
  const count = useChatFiles(session.workspaceId, session.id).files.length;
  // 0 gives "Show files", 1 gives "Show 1 file" and 3 gives "Show 3 files". The tooltip leaves the
  // number out, and the button draws none for 0.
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
}

export function HideFilesButton({ onClick }: { onClick: () => void }) {
  return (
    <IconButton label="Hide files" aria-pressed onClick={onClick}>
      <PanelRight />
    </IconButton>
  );
}
