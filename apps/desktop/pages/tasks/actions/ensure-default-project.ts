import { DEFAULT_PROJECT } from '@ostral/core/tasks/project';
import { useDataStore } from '../../stores/data/data-state';
import { mutateResource } from '../../stores/data/data-store';
import type { Unsubscribe } from '../../stores/subscriptions';
import { getWorkspaceId } from '../../stores/workspace/workspace-state';
import { answerOf } from './task-requests';

/**
 * Gives a workspace that has no project its first one, quietly and at most once. Any project will do as the default,
 * so one that the user renamed or archived does not come back.
 */
export function ensureDefaultProjects(): Unsubscribe {
  const attempted = new Set<string>();
  return useDataStore.subscribe(({ projects, errors }) => {
    const workspaceId = getWorkspaceId();
    if (errors.projects !== null || projects.length > 0 || !workspaceId || attempted.has(workspaceId)) return;
    attempted.add(workspaceId);
    void answerOf(mutateResource('projects', 'create', { workspaceId, input: DEFAULT_PROJECT }));
  });
}
