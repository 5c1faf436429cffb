/*
 * Keeps a stored list of project ids for each workspace and resolves it against the live projects.
 */
import { useEffect } from 'react';
import { storageKeys } from '../../storage/storage-keys';
import { useStoredList } from '../../storage/use-stored-list';
import { useDataStore } from '../../stores/data/data-state';

const MAX_RECENT_PROJECTS = 5;

/** The last projects visited, oldest first. A visit to one that is listed does not move it. */
export function useRecentProjects(workspaceId: string, currentProjectId: string | undefined) {
  const [ids, update] = useStoredList(storageKeys.recentProjects, workspaceId);
  const active = useDataStore((state) => state.projects).filter(({ archived }) => !archived);
  // Undefined for an archived or unknown project, so such a visit is not recorded.
  const visitedId = active.find(({ id }) => id === currentProjectId)?.id;
  useEffect(() => {
    if (visitedId)
      update((list) => (list.includes(visitedId) ? list : [...list, visitedId].slice(-MAX_RECENT_PROJECTS)));
  }, [visitedId, update]);
  // Ids without an active project are skipped here but stay in the stored list, where they count
  // towards the five.
  return {
    recents: ids.flatMap((id) => active.find((project) => project.id === id) ?? []),
    clearRecents: () => update(() => []),
  };
}
