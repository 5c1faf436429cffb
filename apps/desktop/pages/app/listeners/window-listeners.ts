/*
 * Turns events from the menu, the window and the keyboard into store actions, navigation and
 * toasts. Each init function attaches its listeners at once and returns the function that detaches
 * them, so a caller must keep that result. They do not depend on one another and share state only
 * through the stores.
 */
import { ipcClient } from '../../bridge-client/ipc-client';
import { platformServices } from '../../bridge-client/platform-services';
import { navigate, routedSessionId, useLocation, useNavigations } from '../../routes/navigation';
import { appActions } from '../../stores/app/app-actions';
import { useAppStore } from '../../stores/app/app-store';
import { checkForUpdates } from '../../stores/app/update-actions';
import { sessionStore } from '../../stores/session/session-store';
import { type Unsubscribe, unsubscribeAll } from '../../stores/subscriptions';
import { appToast } from '../../ui/app-toast';

/**
 * Measured in CSS pixels, so zoom counts: a window of 1400 pixels at 200% is 700 wide and narrow,
 * while exactly 768 is not.
 */
const NARROW_WINDOW = '(width < 768px)';

export function initMenuListeners(): Unsubscribe {
  // Taken once, when the listeners attach, so the store must not swap these functions later.
  const { toggleFocusMode, toggleSidebarVisible } = useAppStore.getState();
  return unsubscribeAll(
    ipcClient.onMenuCheckForUpdates(() => void checkForUpdates()),
    ipcClient.onMenuNewChat(() => void sessionStore.openNewChat()),
    ipcClient.onMenuOpenSettings(appActions.onOpenSettings),
    ipcClient.onMenuKeyboardShortcuts(appActions.onOpenKeyboardShortcuts),
    ipcClient.onMenuShowSignUpFlow(() => navigate({ kind: 'login' })),
    ipcClient.onMenuToggleFocusMode(toggleFocusMode),
    ipcClient.onMenuToggleSidebar(toggleSidebarVisible),
  );
}

export function initWindowFocus(): Unsubscribe {
  return platformServices.windowControls.onWindowFocusChange((windowFocused) => {
    const sessionId = routedSessionId(useLocation.getState());
    // Coming back to the window counts as visiting the open session again. Losing the focus does
    // nothing.
    if (windowFocused && sessionId) sessionStore.onNavigateToSession(sessionId);
  });
}

/** A page at 200% has half the window's width. The sidebar then gives way to what it led to. */
export function initNarrowWindow(): Unsubscribe {
  const { setWindowNarrow } = useAppStore.getState();
  const query = window.matchMedia(NARROW_WINDOW);
  const follow = () => setWindowNarrow(query.matches);
  // The change event fires only when the result flips, so a window that opens narrow has to be
  // reported here.
  if (query.matches) follow();
  query.addEventListener('change', follow);
  return unsubscribeAll(
    () => query.removeEventListener('change', follow),
    useNavigations.subscribe(() => {
      // Reports narrow again although the query has not changed. This repeat is what makes the
      // sidebar give way after a navigation, so it must not be skipped as redundant.
      if (useAppStore.getState().isWindowNarrow) follow();
    }),
  );
}

/** Ctrl or Cmd with Alt, Shift and I plays the first-run intro again. */
export function initIntroTrigger(): Unsubscribe {
  const onKeyDown = ({ code, altKey, shiftKey, ctrlKey, metaKey }: KeyboardEvent) => {
    // Compares the physical key, because Alt can change the character that a key produces.
    if (code !== 'KeyI' || !altKey || !shiftKey || !(ctrlKey || metaKey)) return;
    ipcClient.introShow().catch((error: unknown) => console.warn('[App] Failed to show the intro:', error));
  };
  window.addEventListener('keydown', onKeyDown);
  return () => window.removeEventListener('keydown', onKeyDown);
}

/**
 * A new source other than the user needs an entry here, as these words end the toast: "Digest
 * paused by an app update".
 */
const CHANGED_BY = { agent: 'itself', seed: 'by an app update' };

/** Tells the user when something other than they themselves paused or resumed an automation. */
export function initAutomationNotices(): Unsubscribe {
  return ipcClient.onAutomationEnabledChanged(({ name, enabled, source }) => {
    if (source === 'user') return;
    if (enabled) appToast.info(`${name} resumed ${CHANGED_BY[source]}`);
    else appToast.warning(`${name} paused ${CHANGED_BY[source]}`);
  });
}
