import { useEffect } from 'react';
import { useRoutedSessionId } from '../routes/navigation';
import { useResolvedSessionId } from '../stores/session/session-hooks';
import { useActiveWorkspaceId } from '../stores/workspace/workspace-state';
import { multiSelection, useMultiSelection } from './multi-selection-store';

/** Keeps the selection in step with the route. The active session is the routed one, or else the selected one. */
export function useActiveSession() {
  const workspaceId = useActiveWorkspaceId();
  const routeSessionId = useResolvedSessionId(useRoutedSessionId());
  // A selected session that has since been deleted resolves to nothing.
  const selectedId = useResolvedSessionId(useMultiSelection((state) => state.selected));
  const hasSelection = useMultiSelection((state) => state.selected !== null);

  useEffect(() => (workspaceId ? multiSelection.reset : undefined), [workspaceId]);
  useEffect(() => {
    if (routeSessionId) multiSelection.select(routeSessionId);
  }, [routeSessionId]);
  // The selected chats may have gone, and the open one is not among them.
  useEffect(() => {
    if (routeSessionId && !hasSelection) multiSelection.select(routeSessionId);
  }, [routeSessionId, hasSelection]);

  return { routeSessionId, activeSessionId: routeSessionId ?? selectedId };
}
