import {
  extractSessionIdFromRoute,
  isAuthWindowRoute,
  type WindowRouteMatch,
} from '@ostral/contract/routes/window-route';
import type { WindowContext } from '@ostral/contract/window-context';
import { ipcClient } from '../../bridge-client/ipc-client';
import { resolveAvailableRoute } from '../../routes/available-route';
import { navigate, type RouteOrigin, useLocation } from '../../routes/navigation';
import { toastFailure } from '../../ui/toast-failure';
import { useDataStore } from '../data/data-state';
import { dataStore } from '../data/data-store';
import { endPassingComposer, useOpeningChat } from '../session/open-new-chat';
import { useSessionStore } from '../session/session-state';
import { sessionStore } from '../session/session-store';
import { useTodoExpansionStore } from '../session/todo-expansion-store';
import { type Unsubscribe, unsubscribeAll, watch } from '../subscriptions';
import { reconcileHeartbeatActivation } from './reconcile-heartbeat';
import { getWorkspaceId, useWorkspaceStore } from './workspace-state';

interface ApplyOptions {
  hydrateSessions?: boolean;
  /** The screen that the context's route may take the place of. */
  shown?: ReturnType<typeof useLocation.getState>;
}

let applications = 0;
/** The session list of the current workspace, on its way or arrived. Unset until asked for, and after a failure. */
let hydration: Promise<void> | undefined;

function updateSlug(): void {
  const workspace = useDataStore.getState().workspaces.find(({ id }) => id === getWorkspaceId());
  useWorkspaceStore.setState({ workspaceSlug: workspace?.slug ?? null });
}

function hydrateOnce(): Promise<void> {
  if (hydration) return hydration;
  const attempt = sessionStore.hydrateWorkspace();
  hydration = attempt;
  attempt.catch(() => {
    if (hydration === attempt) hydration = undefined;
  });
  return attempt;
}

/** What is pressed and typed from now on is for this workspace, and not for a chat of the last one. */
function enterWorkspace(workspaceId: WindowContext['workspaceId']): void {
  if (workspaceId !== getWorkspaceId()) {
    void sessionStore.dismissPreconditionFailure();
    endPassingComposer();
    sessionStore.clearTransientState();
    useTodoExpansionStore.getState().setExpandedTodoId(null);
    hydration = undefined;
    useWorkspaceStore.setState({ workspaceId });
    if (workspaceId) reconcileHeartbeatActivation(workspaceId);
  }
  dataStore.onWorkspaceChange(workspaceId);
  updateSlug();
}

/** The one step by which a window takes on a context. It ends once the window shows the context's route. */
async function applyWorkspaceContext(
  { workspaceId, route }: WindowContext,
  { hydrateSessions = true, shown = useLocation.getState() }: ApplyOptions = {},
): Promise<void> {
  const application = ++applications;
  enterWorkspace(workspaceId);

  if (workspaceId && hydrateSessions) await hydrateOnce();
  // Whether a gated route may be shown is up to the configuration.
  if (!useDataStore.getState().config) await dataStore.fetchResource('config');
  const target = resolveAvailableRoute(route, useDataStore.getState().config);
  const sessionId = extractSessionIdFromRoute(target);
  if (workspaceId && hydrateSessions && sessionId && application === applications)
    await sessionStore.ensureSessionCanShow(sessionId);

  // A newer context has overtaken this one, and its route is the one to show.
  if (application !== applications) return;
  // The user has gone on to something else, and may be typing there. Only a guard leaves the screens before the first.
  const hasGoneOn = shown !== useLocation.getState() || useOpeningChat.getState().shown;
  if (shown.match && !isAuthWindowRoute(shown.route) && hasGoneOn) return;
  if (useLocation.getState().route !== target) navigate(target);
}

let reportedFailure: unknown;

function reportSwitchFailure(error: unknown): void {
  // The user's own switch and the context that it pushes wait for the same list.
  if (error === reportedFailure) return;
  reportedFailure = error;
  toastFailure('Could not open the workspace', error);
}

export const workspaceStore = {
  /** Switches this window, or opens the workspace in its own. A failure is shown to the user and answers false. */
  async select(workspaceId: string, { openInNewWindow = false } = {}): Promise<boolean> {
    try {
      if (openInNewWindow) await ipcClient.openWorkspace(workspaceId);
      else if (workspaceId !== getWorkspaceId() || !useSessionStore.getState().isHydrated) {
        const shown = useLocation.getState();
        enterWorkspace(workspaceId);
        await applyWorkspaceContext(await ipcClient.switchWorkspace(workspaceId), { shown });
      }
      return true;
    } catch (error) {
      reportSwitchFailure(error);
      // The window may still have the last one.
      workspaceStore.reconcileFromMain().catch(() => {});
      return false;
    }
  },

  /** Shows a screen of a workspace that the window may have left. */
  async show(workspaceId: string, screen: WindowRouteMatch | string, origin?: RouteOrigin): Promise<void> {
    if (await workspaceStore.select(workspaceId)) navigate(screen, origin);
  },

  async reconcileFromMain(options?: ApplyOptions): Promise<WindowContext> {
    const context = await ipcClient.getWindowContext();
    await applyWorkspaceContext(context, options);
    return context;
  },

  /** `onApplied` runs after each context that the main process pushes. */
  initWorkspaceListeners(onApplied: () => void): Unsubscribe {
    return unsubscribeAll(
      ipcClient.onWindowContextChanged((context) => {
        void dataStore.invalidate('workspaces');
        applyWorkspaceContext(context).then(onApplied, reportSwitchFailure);
      }),
      watch(useDataStore, (state) => state.workspaces, updateSlug),
    );
  },
};
