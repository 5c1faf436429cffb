/*
 * Decides which workspace and route a window shows, and keeps the rest of the application in step.
 * Changes made by the application run through one private method, which updates the window
 * manager, has the workspace watched, reports the viewed session and tells the page. A route
 * reported by the page takes a shorter path without that message. The window manager holds the
 * current state; the controller itself remembers just the route last left in each workspace.
 * Saving to disk is a separate call, meant to follow the manager's state changes.
 */
import {
  DEFAULT_WINDOW_ROUTE,
  extractSessionIdFromRoute,
  normalizeWindowRoute,
} from '@ostral/contract/routes/window-route';
import type { WindowContext } from '@ostral/contract/window-context';
import type { Workspace } from '@ostral/core/config/stored-config';
import {
  getDefaultWorkspace,
  getWorkspaceByNameOrId,
  setDefaultWorkspace,
} from '@ostral/shared/config/workspaces';
import type { WindowManager } from '../window/window-manager';
import { saveWindowState } from '../window/window-state';
import { logTransition } from './log-transition';

const LOGIN_ROUTE = '/login';

/** Whoever has to know what the windows show. */
export interface WindowContextObserver {
  /** A window shows this workspace. Called again and again for the same one. */
  watchWorkspace(workspace: Workspace): void;
  /** The session that the user is looking at in that workspace, if any. */
  setActiveViewingSession(sessionId: string | null, workspaceId: string): void;
}

/** Every change of a window's workspace or route passes through here. */
export class WorkspaceContextController {
  /**
   * Filled when a window switches away from a workspace and shared by all windows. It is held in
   * memory, so it starts empty after a restart.
   */
  private readonly lastRouteByWorkspace = new Map<string, string>();

  constructor(
    private readonly windowManager: WindowManager,
    private readonly observer: WindowContextObserver,
  ) {}

  getWindowContext(windowId: number): WindowContext {
    return {
      workspaceId: this.windowManager.getWorkspaceForWindow(windowId),
      route: this.windowManager.getRouteForWindow(windowId),
    };
  }

  /** For a route that the page itself reported, so nothing is pushed. */
  setWindowRoute(windowId: number, route: string): WindowContext {
    this.windowManager.updateWindowRoute(windowId, route);
    const context = this.getWindowContext(windowId);
    this.reconcileWorkspaceActiveViewing(context.workspaceId);
    return context;
  }

  /**
   * Works for gaining and losing focus alike, because the result depends on which window is
   * focused now, not on the id passed in.
   */
  handleWindowFocusChange(windowId: number): void {
    this.reconcileWorkspaceActiveViewing(this.windowManager.getWorkspaceForWindow(windowId));
  }

  /**
   * Navigation also makes the workspace the default one, unlike the rebinding, reset and fallback
   * methods below.
   */
  navigateWindowToContext(windowId: number, context: WindowContext): WindowContext {
    return this.apply(windowId, context, { persistDefault: true });
  }

  /** Shows the route in the workspace's window, opening one when there is none. */
  openInWorkspace({ workspaceId, route }: { workspaceId: string; route: string }): WindowContext {
    return this.navigateWindowToContext(this.windowManager.focusOrCreateWindow(workspaceId).id, {
      workspaceId,
      route,
    });
  }

  /**
   * Throws before anything changes when the workspace is unknown. A window at route A in one
   * workspace that switches to another and back returns to A.
   */
  switchWindowWorkspace(windowId: number, nameOrId: string): WindowContext {
    const workspaceId = getWorkspaceByNameOrId(nameOrId)?.id;
    if (!workspaceId) throw new Error(`Workspace ${nameOrId} not found`);
    const current = this.getWindowContext(windowId);
    // Stored before the lookup below, so switching to the workspace already shown finds the
    // current route and stays there.
    if (current.workspaceId) this.lastRouteByWorkspace.set(current.workspaceId, current.route);
    const route = this.lastRouteByWorkspace.get(workspaceId) ?? DEFAULT_WINDOW_ROUTE;
    return this.navigateWindowToContext(windowId, { workspaceId, route });
  }

  /**
   * Gives null when there is no last active window, and opens none.
   */
  adoptWorkspaceInFocusedWindow(
    workspaceId: string,
    route: string = DEFAULT_WINDOW_ROUTE,
  ): WindowContext | null {
    const window = this.windowManager.getLastActiveWindow();
    return window && this.navigateWindowToContext(window.id, { workspaceId, route });
  }

  /**
   * Forgets the deleted workspace's route, then moves its windows to the successor's default
   * route. The stored default is left alone, so the caller has to take care of it.
   */
  rebindWindowsFromDeletedWorkspace(deletedId: string, successorId: string): WindowContext[] {
    this.lastRouteByWorkspace.delete(deletedId);
    return this.windowManager
      .getAllWindowsForWorkspace(deletedId)
      .map((window) => this.apply(window.id, { workspaceId: successorId, route: DEFAULT_WINDOW_ROUTE }));
  }

  /**
   * Windows stay open but lose their workspace, and their pages are told to show the login route.
   */
  resetAllWindowsToUnauthenticatedShell(): WindowContext[] {
    return this.windowManager
      .getAllWindows()
      .map(({ window }) => this.apply(window.id, { workspaceId: null, route: LOGIN_ROUTE }));
  }

  reconcileInvalidWindowContexts(validIds: ReadonlySet<string>, fallbackId: string | null): void {
    logTransition('reconcile-invalid-contexts', {
      validWorkspaceCount: validIds.size,
      fallbackWorkspaceId: fallbackId,
    });
    // Without a fallback the windows keep their contexts; just the log entry is written.
    if (!fallbackId) return;
    for (const { workspaceId } of this.windowManager.getAllWindows()) {
      // Moves all windows of that workspace at once, so a second window with the same invalid id
      // finds nothing left to move.
      if (!validIds.has(workspaceId)) this.rebindWindowsFromDeletedWorkspace(workspaceId, fallbackId);
    }
  }

  /** The answer has a workspace whenever any is configured. */
  ensureWindowHasWorkspace(windowId: number): WindowContext {
    const current = this.getWindowContext(windowId);
    if (current.workspaceId) return current;
    const fallback = getDefaultWorkspace();
    // No message is sent, since the asking page gets the context as its answer.
    if (fallback)
      return this.apply(windowId, { workspaceId: fallback.id, route: DEFAULT_WINDOW_ROUTE }, { emit: false });
    // With no workspace configured, the default route would have nothing to show and becomes the
    // login route. Another route is kept, and the window manager isn't updated.
    return { workspaceId: null, route: current.route === DEFAULT_WINDOW_ROUTE ? LOGIN_ROUTE : current.route };
  }

  watchWorkspace(workspaceId: string): void {
    const workspace = getWorkspaceByNameOrId(workspaceId);
    if (workspace) this.observer.watchWorkspace(workspace);
  }

  persistAllWindowContexts(): void {
    const windows = this.windowManager.getWindowStates();
    // With no window open, the one saved entry is the window that was closed last.
    const lastFocusedWorkspaceId = this.windowManager.hasWindows()
      ? this.focusedWindow()?.workspaceId
      : windows[0]?.workspaceId;
    saveWindowState({ windows, lastFocusedWorkspaceId });
  }

  /**
   * Goes through the full list because its entries carry the workspace id next to the window.
   * Gives undefined when none is focused.
   */
  private focusedWindow() {
    const focused = this.windowManager.getFocusedWindow();
    return this.windowManager.getAllWindows().find(({ window }) => window.id === focused?.id);
  }

  /**
   * Reports a session if the focused window shows this workspace and its route names one,
   * otherwise null. With w1 focused, a call for w2 therefore clears the viewed session of w2.
   */
  private reconcileWorkspaceActiveViewing(workspaceId: string | null): void {
    if (!workspaceId) return;
    const focused = this.focusedWindow();
    const route =
      focused?.workspaceId === workspaceId
        ? this.windowManager.getRouteForWindow(focused.window.id)
        : undefined;
    this.observer.setActiveViewingSession((route && extractSessionIdFromRoute(route)) || null, workspaceId);
  }

  private apply(
    windowId: number,
    target: WindowContext,
    { persistDefault = false, emit = true } = {},
  ): WindowContext {
    // Has to be read before the update, or the comparisons below would find no change.
    const previous = this.getWindowContext(windowId);
    const { workspaceId } = target;
    // Normalized first, so the stored route, the comparison and the message to the page agree.
    const next = { workspaceId, route: normalizeWindowRoute(target.route) };
    this.windowManager.updateWindowContext(windowId, {
      workspaceId: workspaceId ?? undefined,
      route: next.route,
    });
    if (workspaceId) {
      if (persistDefault) setDefaultWorkspace(workspaceId);
      this.watchWorkspace(workspaceId);
    }
    const workspaceChanged = previous.workspaceId !== workspaceId;
    // The workspace left behind needs its own report, or it would keep a session as viewed that
    // this window no longer shows. The window manager is updated by then, so the focused window
    // already counts for the new workspace.
    if (workspaceChanged) this.reconcileWorkspaceActiveViewing(previous.workspaceId);
    this.reconcileWorkspaceActiveViewing(workspaceId);
    // An unchanged context sends nothing, which spares the page a needless navigation.
    if (emit && (workspaceChanged || previous.route !== next.route))
      this.windowManager.getWindow(windowId)?.send('WINDOW_CONTEXT_CHANGED', next);
    return next;
  }
}
