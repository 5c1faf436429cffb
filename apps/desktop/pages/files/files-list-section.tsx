/*
 * Lists the files of one section, gathered by chat. Chats come in the order of their first file,
 * and files keep their order within a chat, so the caller's sorting decides both. A chat with
 * several files gets a bordered group whose heading opens the chat or narrows the page to it.
 */
import { ListFilter } from 'lucide-react';
import { IconButton } from '../ui/icon-button';
import { openChatLabel, sessionLabel } from './file-record';
import { FilesSection, type FilesSectionProps } from './files-section';
import { SessionFileRow } from './session-file-row';

interface FilesListSectionProps extends FilesSectionProps {
  onScopeToSession: (sessionId: string) => void;
}

function SessionFileGroup({
  files,
  onNavigateToSession,
  onScopeToSession,
}: Omit<FilesListSectionProps, 'label'>) {
  // The files of a group share one sessionId, so the first can speak for the chat in the heading.
  const [first] = files;
  if (!first) return null;
  // A lone file needs no heading, so its row carries the way to the chat itself. Rows in a group
  // are not given that callback, as the heading has it.
  if (files.length === 1)
    return <SessionFileRow file={first} size="comfortable" onNavigateToSession={onNavigateToSession} />;
  return (
    <div className="group/chat my-1 rounded-xl border p-1">
      <div className="flex h-7 items-center gap-1 px-2 text-muted-foreground text-xs">
        <button
          type="button"
          title={openChatLabel(first)}
          className="focus-ring truncate rounded-sm font-medium text-foreground hover:underline"
          onClick={() => onNavigateToSession(first.sessionId)}
        >
          {sessionLabel(first)}
        </button>
        <span className="shrink-0">· {files.length} files</span>
        <IconButton
          label="Show only files from this chat"
          size="sm"
          className="opacity-0 focus-visible:opacity-100 group-hover/chat:opacity-100"
          onClick={() => onScopeToSession(first.sessionId)}
        >
          <ListFilter />
        </IconButton>
      </div>
      {files.map((file) => (
        <SessionFileRow key={file.id} file={file} />
      ))}
    </div>
  );
}

/**
 * Grouping is done within one section, so a chat with files in two periods has a group in each.
 */
export function FilesListSection({ label, files, ...actions }: FilesListSectionProps) {
  return (
    <FilesSection label={label} count={files.length}>
      {[...Map.groupBy(files, (file) => file.sessionId)].map(([sessionId, sessionFiles]) => (
        <SessionFileGroup key={sessionId} files={sessionFiles} {...actions} />
      ))}
    </FilesSection>
  );
}
