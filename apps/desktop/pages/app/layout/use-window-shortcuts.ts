import { useEscapeInterrupt } from '../../composer/escape-interrupt';
import { useAppActionBindings } from '../../keyboard/use-app-action-bindings';
import { useRouteViewState } from '../../keyboard/use-route-view-state';
import { navigate, useLocation } from '../../routes/navigation';
import type { SessionFilterState } from '../../session-list/use-session-filter';
import { appActions } from '../../stores/app/app-actions';
import { useAppStore } from '../../stores/app/app-store';
import { useSessionMeta } from '../../stores/session/session-hooks';
import { sessionStore } from '../../stores/session/session-store';
import { useWorkspaces } from '../../stores/workspace/workspace-hooks';

/** Gives the window-level keyboard actions their handlers. */
export function useWindowShortcuts(
  { routeSessionId, activeSessionId }: { routeSessionId: string | null; activeSessionId: string | null },
  sessions: SessionFilterState,
): void {
  const { workspaces, onSelectWorkspace } = useWorkspaces();
  const { handleEscapePress } = useEscapeInterrupt();
  const shownState = useSessionMeta(routeSessionId)?.sessionState ?? 'idle';
  const { toggleSidebarVisible, toggleFocusMode } = useAppStore.getState();

  useAppActionBindings({
    view: useRouteViewState(),
    activeSessionId,
    routeSessionId,
    isTaskSessionRoute: useLocation(
      ({ match, origin }) => match?.kind === 'session' && origin.fromKind === 'home',
    ),
    isShownSessionProcessing: shownState !== 'idle',
    workspaceIds: workspaces.map(({ id }) => id),
    openNewChat: () => void sessionStore.openNewChat(),
    openSettings: appActions.onOpenSettings,
    openKeyboardShortcuts: appActions.onOpenKeyboardShortcuts,
    openSession: (sessionId) => navigate(sessionId ? { kind: 'session', sessionId } : { kind: 'sessions' }),
    stepSession: sessions.stepSession,
    archiveSession: sessions.handleArchiveSession,
    selectWorkspace: (workspaceId) => void onSelectWorkspace(workspaceId),
    toggleSidebar: toggleSidebarVisible,
    toggleFocusMode,
    confirmEscapeInterrupt: handleEscapePress,
    cancelShownSession: () => void (routeSessionId && sessionStore.cancelProcessing(routeSessionId)),
  });
}
