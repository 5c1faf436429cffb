/*
 * Switches Home between the dashboard and the list, and carries a to-do draft from one to the
 * other. Picking a review item in the brief sets the draft here, since this component outlives
 * both views, and then navigates to the list. Returning to the dashboard drops the draft.
 */
import { type ReviewItem, reviewItemText } from '@ostral/core/tasks/review-item';
import { useLayoutEffect, useState } from 'react';
import { navigate } from '../../routes/navigation';
import { storageKeys } from '../../storage/storage-keys';
import { writeStoredValue } from '../../storage/stored-value';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { PageHeader } from '../../ui/page-header';
import { ProjectsDashboard } from '../dashboard/projects-dashboard';
import type { ReviewItemTodoDraft } from '../lists/add-task-form';
import { openTasksDashboard } from '../open-tasks-dashboard';
import { TasksPageBody } from '../pages/tasks-page-body';
import { HomeBrief } from './home-brief';
import { HomeListView } from './home-list-view';
import { prefersDashboard } from './home-view';

export function HomePage({ match }: { match: { view?: 'dashboard' } }) {
  const workspaceId = useActiveWorkspaceId();
  const isDashboard = match.view === 'dashboard';
  const [draft, setDraft] = useState<ReviewItemTodoDraft>();

  // Runs once at mount and before paint, so a stored preference for the dashboard takes effect
  // without the list flashing up first.
  useLayoutEffect(() => {
    if (prefersDashboard()) openTasksDashboard();
  }, []);
  // A draft is for one visit to the list.
  useLayoutEffect(() => {
    if (isDashboard) setDraft(undefined);
  }, [isDashboard]);

  function draftTodo(text: string, item: ReviewItem): void {
    setDraft({ text, notes: reviewItemText(item) });
    // Must be written before navigating, because the list reads its filter at mount and the
    // by-time view takes no draft.
    writeStoredValue(storageKeys.homeTaskStateFilter, 'all');
    navigate({ kind: 'home' });
  }

  // Stays below the hooks, which have to run in the same order on every render.
  if (!workspaceId) return null;
  return (
    <>
      <PageHeader title={isDashboard ? 'Dashboard' : undefined} />
      {isDashboard ? (
        <TasksPageBody key="dashboard" className="max-w-6xl gap-3 pt-1 pl-6">
          <HomeBrief key={workspaceId} workspaceId={workspaceId} onTodoDraft={draftTodo} />
          <ProjectsDashboard />
        </TasksPageBody>
      ) : (
        <TasksPageBody key="list">
          <HomeListView workspaceId={workspaceId} draft={draft} />
        </TasksPageBody>
      )}
    </>
  );
}
