/*
 * Fills the side column of the dashboard with two cards, one for apps with their task counts and
 * one for the files of the workspace's sessions. Both read their data through hooks and only
 * navigate in answer to clicks. Links to the sources page and to a session pass `fromKind:
 * 'dashboard'`, which tells the target where the user came from.
 */
import { Plus } from 'lucide-react';
import { SessionFileRow } from '../../files/session-file-row';
import { useSessionFiles } from '../../files/use-session-files';
import { navigate, navigateToSession } from '../../routes/navigation';
import { SourceIcon } from '../../sources/source-icon';
import { useIntegrations } from '../../stores/data/data-hooks';
import { useDataStore } from '../../stores/data/data-state';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { IconButton } from '../../ui/icon-button';
import { CountPill } from '../lists/count-pill';
import { appsWithTaskCounts } from '../model/app-tasks';
import { CARD_TITLE, SummaryCard } from './summary-card';

/**
 * Caps the rows, not the count in the header: with 15 files the card lists 12, the header says 15
 * and the button below says "+3 more".
 */
const FILE_ROWS = 12;
/**
 * `flex-1` lets the title take the free width, which pushes the button after it to the right edge.
 */
const TITLE = cn(CARD_TITLE, 'flex-1 pl-1');
const NOTE = 'px-1 pb-1 text-muted-foreground text-xs';

export function AppsCard() {
  const tasks = useDataStore((state) => state.tasks);
  // The counts are derived from the stored tasks on each render, so they follow every change to a
  // task.
  const apps = appsWithTaskCounts(useIntegrations().data, tasks);
  // With no apps the note stands alone: the row container is then empty and `empty:hidden` removes
  // it, so it adds no gap to the card.
  return (
    <SummaryCard
      aria-label="Apps"
      header={
        <>
          <h2 className={TITLE}>Apps</h2>
          <IconButton
            label="Add app"
            size="sm"
            onClick={() => navigate({ kind: 'sources' }, { fromKind: 'dashboard' })}
          >
            <Plus />
          </IconButton>
        </>
      }
    >
      {apps.length === 0 && <p className={NOTE}>No app todos yet.</p>}
      <div className="-mx-1 flex flex-col empty:hidden">
        {apps.map(({ app: { id, name, icon }, taskCount }) => (
          <button
            key={id}
            type="button"
            className="focus-ring flex h-8 items-center gap-2 rounded-lg px-2 text-left hover:bg-foreground/5"
            onClick={() => navigate({ kind: 'app', appId: id })}
          >
            <SourceIcon name={name} icon={icon} size="sm" />
            <span className="min-w-0 flex-1 truncate">{name}</span>
            <CountPill count={taskCount} />
          </button>
        ))}
      </div>
    </SummaryCard>
  );
}

/**
 * Shared by the count in the header and the "more" button, which lead to the same page.
 */
const openFilesPage = () => navigate({ kind: 'files' });

export function RecentFilesCard() {
  const { files, loading, error } = useSessionFiles(useActiveWorkspaceId());
  // The note appears only while there are no files. Loading wins over an error in its text, and an
  // error wins over the hint. Once there are files, the rows show whatever the other two say.
  return (
    <SummaryCard
      aria-label="Files"
      header={
        <>
          <h2 className={TITLE}>Files</h2>
          {files.length > 0 && (
            <IconButton
              label="Open all files"
              size="sm"
              className="w-auto min-w-6 px-1 text-xs"
              onClick={openFilesPage}
            >
              {files.length}
            </IconButton>
          )}
        </>
      }
    >
      {files.length === 0 ? (
        <p className={cn(NOTE, error && 'text-destructive-text')}>
          {loading ? 'Loading…' : (error ?? 'Files and links from your sessions will show up here.')}
        </p>
      ) : (
        <div className="-mx-1">
          {files.slice(0, FILE_ROWS).map((file) => (
            <SessionFileRow
              key={file.id}
              file={file}
              onNavigateToSession={(id) => navigateToSession(id, { fromKind: 'dashboard' })}
            />
          ))}
          {files.length > FILE_ROWS && (
            <Button variant="ghost" size="xs" className="text-muted-foreground" onClick={openFilesPage}>
              +{files.length - FILE_ROWS} more
            </Button>
          )}
        </div>
      )}
    </SummaryCard>
  );
}
