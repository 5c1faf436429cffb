/*
 * Connects the window's keyboard actions to the session list, the stores and the router. The
 * caller supplies the routed session, the active session and the state of the filtered list, so
 * the shortcuts act on the same list that the sidebar draws. Archiving is bound twice, once for
 * the chats selected in the list and once for the open chat, and the DOM focus and the selection
 * decide between them.
 */
import { useEscapeInterrupt } from '../../composer/escape-interrupt';
import { useRegisterAction } from '../../keyboard/action-registry-provider';
import { useAppActionBindings } from '../../keyboard/use-app-action-bindings';
import { useRouteViewState } from '../../keyboard/use-route-view-state';
import { navigate, useLocation } from '../../routes/navigation';
import { useMultiSelection } from '../../session-list/multi-selection-store';
import type { SessionFilterState } from '../../session-list/use-session-filter';
import { appActions } from '../../stores/app/app-actions';
import { useAppStore } from '../../stores/app/app-store';
import { useSessionMeta } from '../../stores/session/session-hooks';
import { useSessionStore } from '../../stores/session/session-state';
import { sessionStore } from '../../stores/session/session-store';
import { useWorkspaces } from '../../stores/workspace/workspace-hooks';

/** What can be archived of the selected chats, while the list has the focus. */
function selectedInList(): string[] {
  // With the focus elsewhere the result is empty, which turns the list's archive action off, so a
  // selection left behind is not archived by a key meant for the chat.
  if (!document.activeElement?.closest('[data-focus-zone="session-list"]')) return [];
  const { meta } = useSessionStore.getState();
  // Ids that the session store does not know and chats already archived drop out: of a, b and c,
  // with b archived and c unknown, only a remains.
  return [...useMultiSelection.getState().selectedIds].filter(
    (id) => meta.has(id) && !meta.get(id)?.isArchived,
  );
}

/** Gives the window-level keyboard actions their handlers. */
export function useWindowShortcuts(
  { routeSessionId, activeSessionId }: { routeSessionId: string | null; activeSessionId: string | null },
  sessions: SessionFilterState,
): void {
  const { workspaces, onSelectWorkspace } = useWorkspaces();
  const { handleEscapePress } = useEscapeInterrupt();
  // No routed session, or one without metadata, counts as idle.
  const shownState = useSessionMeta(routeSessionId)?.sessionState ?? 'idle';
  const { toggleSidebarVisible, toggleFocusMode } = useAppStore.getState();

  // Offered before the action for the open chat, which is not what a key pressed in the list is about.
  useRegisterAction('session.archive', () => sessions.handleArchiveSession(...selectedInList()), {
    // A selection of just the open chat leaves this off, and the key falls to archiveSession
    // below. With the open chat and one other selected it is on, and the handler gets both ids.
    enabled: () => selectedInList().some((id) => id !== routeSessionId),
  });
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
    // Without an id the window goes to the list of sessions.
    openSession: (sessionId) => navigate(sessionId ? { kind: 'session', sessionId } : { kind: 'sessions' }),
    stepSession: sessions.stepSession,
    archiveSession: sessions.handleArchiveSession,
    selectWorkspace: (workspaceId) => void onSelectWorkspace(workspaceId),
    toggleSidebar: toggleSidebarVisible,
    toggleFocusMode,
    confirmEscapeInterrupt: handleEscapePress,
    // Cancels the session on the route, not the active one, and does nothing on a route without a
    // session.
    cancelShownSession: () => void (routeSessionId && sessionStore.cancelProcessing(routeSessionId)),
  });
}
