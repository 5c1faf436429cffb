import { PanelRight } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useSessionFiles } from '../../files/use-session-files';
import type { SessionListMeta } from '../../stores/session/session-list-meta';
import { IconButton } from '../../ui/icon-button';

/** Counted again when a turn starts or ends, since both can add files. */
function useFileCount({ id, workspaceId, sessionState }: SessionListMeta): number {
  const { files, refresh } = useSessionFiles(workspaceId);
  const countedState = useRef(sessionState);
  useEffect(() => {
    if (countedState.current !== sessionState) void refresh();
    countedState.current = sessionState;
  }, [sessionState, refresh]);
  return files.filter(({ sessionId }) => sessionId === id).length;
}

export function ShowFilesButton({ session, onClick }: { session: SessionListMeta; onClick: () => void }) {
  const count = useFileCount(session);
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
