/*
 * Shows the files and links of the active workspace, in sections by period, with a search field, a
 * type menu and a filter for one chat. The filters are applied in a chain, first chat, then
 * search, then type, and the intermediate lists are used as well: the type menu counts the
 * searched files, and the chat bar takes its name from the chat's files. All three filters are
 * local state, so they are gone when the page unmounts.
 */
import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { isFeatureCapabilityEnabledFromConfig } from '@ostral/core/gates/feature-capabilities';
import { ChevronLeft, X } from 'lucide-react';
import { useState } from 'react';
import { navigate, navigateToSession } from '../routes/navigation';
import { useHomeDir } from '../stores/data/data-hooks';
import { useDataStore } from '../stores/data/data-state';
import { useActiveWorkspaceId } from '../stores/workspace/workspace-state';
import { Button } from '../ui/button';
import { IconButton } from '../ui/icon-button';
import { PageBody, PageColumn } from '../ui/page-column';
import { PageHeader } from '../ui/page-header';
import { SearchInput } from '../ui/text-input';
import { type FileTypeChoice, filesOfType, searchFiles, sectionsByPeriod } from './file-filters';
import { FileTypeFilter } from './file-type-filter';
import { FilesEmptyState } from './files-empty-state';
import { FilesListSection } from './files-list-section';
import { ImageGridSection } from './image-grid-section';
import { useSessionFiles } from './use-session-files';

interface ChatFilterBarProps {
  sessionId: string;
  /** Any file of the chat, for the chat's name. */
  file: WorkspaceFileItem | undefined;
  onClear: () => void;
}

/**
 * The name falls back from the chat's name to its preview and then to "this chat", which also
 * covers a chat without a file in the list.
 */
function ChatFilterBar({ sessionId, file, onClear }: ChatFilterBarProps) {
  return (
    <div className="flex h-8 items-center gap-1 rounded-lg bg-foreground/4 pr-1 pl-3">
      <span className="shrink-0 text-muted-foreground">Showing files from</span>
      <button
        type="button"
        title="Open this chat"
        className="focus-ring truncate rounded-sm font-medium hover:underline"
        onClick={() => navigateToSession(sessionId)}
      >
        {file?.sessionName || file?.sessionPreview || 'this chat'}
      </button>
      <IconButton label="Clear chat filter" size="sm" className="ml-auto" onClick={onClear}>
        <X />
      </IconButton>
    </div>
  );
}

/** Every file and link that the chats of the active workspace have produced. */
export function FilesPage() {
  const { files, loading, error } = useSessionFiles(useActiveWorkspaceId());
  const homeDir = useHomeDir();
  // The way back to the dashboard is offered only where the configuration enables that view.
  const hasDashboard = useDataStore(({ config }) =>
    isFeatureCapabilityEnabledFromConfig('tasks.home', config),
  );
  const [type, setType] = useState<FileTypeChoice>('all');
  const [search, setSearch] = useState('');
  // Undefined stands for all chats. It is set from the heading of a group and cleared from the
  // bar.
  const [chatId, setChatId] = useState<string>();

  // Kept apart from the search result, so that the bar can still name the chat when the search
  // finds nothing.
  const chatFiles = chatId ? files.filter((file) => file.sessionId === chatId) : files;
  const searched = searchFiles(chatFiles, search, homeDir);
  // The type comes last, because the menu needs the list from before this step to count the other
  // types. With one CSV and one Markdown file found, choosing spreadsheets shows one file, yet the
  // menu still offers documents.
  const shown = filesOfType(searched, type);

  // The order of the checks matters: while loading or after an error the list may be empty too,
  // and must not be reported as a workspace without files. An empty list is told apart from
  // filters that leave nothing.
  function renderBody() {
    if (loading) return <FilesEmptyState text="Loading files…" />;
    if (error) return <FilesEmptyState text={error} tone="error" />;
    if (files.length === 0)
      return <FilesEmptyState text="Files and links from your sessions will show up here." />;
    if (shown.length === 0) return <FilesEmptyState text="No files match the current filters." />;
    // The periods are reckoned from the time of this render. The label serves as the key, so a
    // section keeps its folded state while the filters change its files.
    return sectionsByPeriod(shown, Date.now()).map(([label, sectionFiles]) => {
      const section = { label, files: sectionFiles, onNavigateToSession: navigateToSession };
      // Pictures form a grid only when images are the chosen type. Among other types they are rows
      // like the rest.
      return type === 'images' ? (
        <ImageGridSection key={label} {...section} />
      ) : (
        <FilesListSection key={label} {...section} onScopeToSession={setChatId} />
      );
    });
  }

  return (
    <PageColumn>
      <PageHeader
        title="Files"
        leading={
          hasDashboard && (
            <Button
              variant="ghost"
              size="xs"
              className="text-muted-foreground"
              onClick={() => navigate({ kind: 'home', view: 'dashboard' })}
            >
              <ChevronLeft className="size-3.5" />
              Dashboard
            </Button>
          )
        }
      />
      <PageBody className="max-w-[920px] gap-4">
        <div className="flex items-center gap-2">
          <SearchInput
            type="search"
            placeholder="Search by name, session, or source"
            className="flex-1"
            value={search}
            onChange={(event) => setSearch(event.target.value)}
          />
          <FileTypeFilter value={type} onChange={setType} files={searched} />
          <span className="shrink-0 text-muted-foreground text-xs tabular-nums">
            {shown.length} of {files.length}
          </span>
        </div>
        {chatId && (
          <ChatFilterBar sessionId={chatId} file={chatFiles[0]} onClear={() => setChatId(undefined)} />
        )}
        {renderBody()}
      </PageBody>
    </PageColumn>
  );
}
