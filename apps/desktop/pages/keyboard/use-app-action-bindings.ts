/*
 * Connects application-level actions to the callbacks that the layout passes in. Single actions go
 * through `useRegisterAction`, each with a condition where it must not run in some views; the nine
 * workspace slots are registered together in one effect. That effect outlives many renders and so
 * reads the bindings through `latest`. A second effect listens for pastes on the whole document
 * and sends each to one of two handlers by its target.
 */
import { useEffect } from 'react';
import { platformServices } from '../bridge-client/platform-services';
import { useThemeStore } from '../theme/theme-store';
import { useLatest } from '../ui/use-latest';
import { useActionRegistry, useRegisterAction } from './action-registry-provider';
import { useFocusContext } from './focus-zones';
import { forwardPastedFiles } from './forward-pasted-files';
import { isOverlayOpen } from './is-overlay-open';
import type { RouteViewFlags } from './route-view-flags';
import { pasteStruckWords } from './struck-words';

interface AppActionBindings {
  view: RouteViewFlags;
  /** The routed session or, when none is routed, the one selected in the list. */
  activeSessionId: string | null;
  routeSessionId: string | null;
  /** True while a task session page is shown: it answers Back and Archive itself. */
  isTaskSessionRoute: boolean;
  isShownSessionProcessing: boolean;
  workspaceIds: readonly string[];
  openNewChat: () => void;
  openSettings: () => void;
  openKeyboardShortcuts: () => void;
  /** Opens the session, or the session list's page for null. */
  openSession: (sessionId: string | null) => void;
  stepSession: (direction: 1 | -1) => void;
  archiveSession: (sessionId: string) => void;
  selectWorkspace: (workspaceId: string) => void;
  toggleSidebar: () => void;
  toggleFocusMode: () => void;
  /** Shows the hint at a first Escape; true when this press is the second. */
  confirmEscapeInterrupt: () => boolean;
  cancelShownSession: () => void;
}

const WORKSPACE_SLOTS = [1, 2, 3, 4, 5, 6, 7, 8, 9] as const;

/**
 * The store is read at the moment of the press, so nothing here has to render again when the theme
 * changes. What counts is the resolved mode: dark becomes light, and anything else becomes dark.
 */
function toggleTheme(): void {
  const { resolvedMode, setMode } = useThemeStore.getState();
  setMode(resolvedMode === 'dark' ? 'light' : 'dark');
}

/** Registers the application-level shortcuts and the page-wide paste handler. The main layout calls it once. */
export function useAppActionBindings(bindings: AppActionBindings): void {
  const { view, routeSessionId, isTaskSessionRoute } = bindings;
  const { register } = useActionRegistry();
  const { focusZone, focusNextZone } = useFocusContext();
  // Gives the workspace effect the current list and callback without registering the slots anew
  // whenever a new `bindings` object arrives.
  const latest = useLatest(bindings);
  // Shared by both Back actions, which stand aside on a task session page because that page
  // answers Back itself. The Forward actions have no such condition.
  const outsideTaskSession = { enabled: () => !isTaskSessionRoute };
  const isSideView =
    view.isSettingsView ||
    view.isSourcesView ||
    view.isAutomationsView ||
    view.isSkillsView ||
    view.isMemoryView;

  useRegisterAction('app.newChat', bindings.openNewChat);
  useRegisterAction('app.settings', bindings.openSettings);
  useRegisterAction('app.toggleTheme', toggleTheme);
  useRegisterAction('app.keyboardShortcuts', bindings.openKeyboardShortcuts);
  useRegisterAction('app.quit', () => void platformServices.menu.quit());
  useRegisterAction('nav.focusSidebar', () => focusZone('sidebar', { intent: 'keyboard' }));
  useRegisterAction('nav.focusSessionList', () => focusZone('session-list', { intent: 'keyboard' }));
  useRegisterAction('nav.focusChat', () => focusZone('chat', { intent: 'keyboard' }));
  useRegisterAction('nav.nextZone', focusNextZone, {
    enabled: () => view.isSessionsView && !isOverlayOpen(),
  });
  useRegisterAction('nav.goBack', () => bindings.stepSession(-1), outsideTaskSession);
  useRegisterAction('nav.goBackAlt', () => bindings.stepSession(-1), outsideTaskSession);
  useRegisterAction('nav.goForward', () => bindings.stepSession(1));
  useRegisterAction('nav.goForwardAlt', () => bindings.stepSession(1));
  // When no session is active this passes null, which opens the list's page instead.
  useRegisterAction('nav.returnToSessions', () => bindings.openSession(bindings.activeSessionId), {
    enabled: () => isSideView && !isOverlayOpen(),
  });
  useRegisterAction('view.toggleSidebar', bindings.toggleSidebar);
  useRegisterAction('view.toggleFocusMode', bindings.toggleFocusMode);
  // The first Escape only shows the hint: `confirmEscapeInterrupt` returns false and the `&&`
  // stops there. The second returns true and cancels. An open overlay keeps this action disabled.
  useRegisterAction(
    'chat.stopProcessing',
    () => bindings.confirmEscapeInterrupt() && bindings.cancelShownSession(),
    {
      enabled: () => bindings.isShownSessionProcessing && !isOverlayOpen(),
    },
  );
  // Takes the routed session, not `activeSessionId`, so one that is merely selected in the list is
  // not archived by the shortcut.
  useRegisterAction('session.archive', () => routeSessionId && bindings.archiveSession(routeSessionId), {
    enabled: () => routeSessionId !== null && !isTaskSessionRoute,
  });

  useEffect(() => {
    const removals = WORKSPACE_SLOTS.map((slot) =>
      register({
        actionId: `nav.switchWorkspace${slot}`,
        // With three workspaces, slots 1 to 3 are enabled and 4 to 9 are not. The count is looked
        // up at each check, so a workspace added later needs no new registration.
        enabled: () => slot <= latest.current.workspaceIds.length,
        handler() {
          // Slots count from 1 and the array from 0, so slot 1 takes index 0.
          const workspaceId = latest.current.workspaceIds[slot - 1];
          if (workspaceId) latest.current.selectWorkspace(workspaceId);
        },
      }),
    );
    // `register` returns its own removal, and each one must run, or the old slots would stay
    // registered beside the new ones.
    return () => {
      for (const remove of removals) remove();
    };
  }, [register, latest]);

  useEffect(() => {
    // A textarea takes plain text, so crossed-out words are marked there. A paste with any other
    // target, rich inputs included, goes to the file handler.
    function paste(event: ClipboardEvent): void {
      if (event.target instanceof HTMLTextAreaElement) pasteStruckWords(event);
      else forwardPastedFiles(event);
    }
    document.addEventListener('paste', paste);
    return () => document.removeEventListener('paste', paste);
  }, []);
}
