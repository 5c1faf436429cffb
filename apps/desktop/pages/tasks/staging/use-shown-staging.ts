import { useEffect } from 'react';
import { useResource } from '../../stores/data/data-hooks';
import { useSessionStore } from '../../stores/session/session-state';
import { type TaskStaging, taskStaging, useTaskStaging } from './task-staging-store';

/** What the agent has staged in the workspace, which is on the screen while the caller is, and waits until then. */
export function useShownStaging(workspaceId: string): TaskStaging | null {
  const tasks = useResource('tasks');
  // A list that could not be loaded is empty, and would leave nothing of a plan.
  const areTasksKnown = tasks.loaded && !tasks.error;
  const isHydrated = useSessionStore((state) => state.isHydrated);
  useEffect(() => {
    taskStaging.show(workspaceId);
    return taskStaging.hide;
  }, [workspaceId]);
  useEffect(() => {
    if (areTasksKnown && isHydrated) taskStaging.returnToPlan(workspaceId);
  }, [areTasksKnown, isHydrated, workspaceId]);
  return useTaskStaging();
}
