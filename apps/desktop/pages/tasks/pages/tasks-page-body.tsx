/*
 * Provides the body of the tasks screens and puts the loading, error and stale states of the task
 * and project lists in front of its children. The children are rendered once both lists have
 * loaded and neither has failed with nothing to show. The margins depend on the staging store.
 */
import type { ReactNode } from 'react';
import { useResource } from '../../stores/data/data-hooks';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { ErrorState } from '../../ui/error-state';
import { InfoBox } from '../../ui/info-box';
import { PageBody } from '../../ui/page-column';
import { Skeleton } from '../../ui/skeleton';
import { useTaskStaging } from '../staging/task-staging-store';

function LoadState({ children }: { children: ReactNode }) {
  const tasks = useResource('tasks');
  const projects = useResource('projects');
  const error = tasks.error ?? projects.error;
  // Fetches both lists again, even if just one of them failed.
  const retry = () => Promise.all([tasks.refetch(), projects.refetch()]);

  // Comes before the error check: if one list fails while the other still loads, the skeleton
  // stays.
  if (!tasks.loaded || !projects.loaded)
    return (
      <div role="status" aria-label="Loading tasks" className="flex flex-col gap-4 pt-2">
        {['w-48', 'w-3/4', 'w-1/2', 'w-2/3'].map((width) => (
          <Skeleton key={width} className={cn('h-5', width)} />
        ))}
      </div>
    );
  // One failed list without data is enough to replace the page, as when tasks fail and are empty
  // but 3 projects are there. A failed list that still holds data goes on to the warning below.
  if ([tasks, projects].some((list) => list.error && list.data.length === 0))
    return (
      <ErrorState
        className="py-24"
        title="Could not load tasks"
        description={error?.message}
        onRetry={retry}
      />
    );
  return (
    <>
      {error && (
        <InfoBox variant="warning">
          Could not refresh tasks, so this list may be out of date.{' '}
          <Button variant="link" className="h-auto p-0" onClick={retry}>
            Retry
          </Button>
        </InfoBox>
      )}
      {children}
    </>
  );
}

/**
 * The scrolling column of every tasks screen. Its margins leave room for the icons that hang left of the lists and
 * for the agent's rail, and for the agent's cards while there are any.
 */
export function TasksPageBody({ className, children }: { className?: string; children: ReactNode }) {
  // When ready, the column gets its anchor name and extra room: at the bottom on narrow windows,
  // at the right on wide ones.
  const hasCards = useTaskStaging()?.status === 'ready';
  return (
    <div
      className={cn(
        'flex min-h-0 flex-1 flex-col',
        hasCards && '[anchor-name:--tasks-page] max-lg:pb-42 lg:pr-88',
      )}
    >
      <PageBody className={cn('max-w-220 gap-5 px-17', className)}>
        <LoadState>{children}</LoadState>
      </PageBody>
    </div>
  );
}

export function TasksPageNote({ children }: { children: ReactNode }) {
  return (
    <p className="rounded-xl border border-dashed px-6 py-12 text-center text-muted-foreground">{children}</p>
  );
}
