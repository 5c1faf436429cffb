import type { Rectangle } from '@ostral/contract/rectangle';
import {
  DEFAULT_WINDOW_ROUTE,
  isAuthWindowRoute,
  normalizeWindowRoute,
} from '@ostral/contract/routes/window-route';
import { Emitter } from '@ostral/host/emitter';
import type { HostWindow } from '@ostral/host/facets/windows';
import type { Host } from '@ostral/host/host';
import { getDefaultWorkspace } from '@ostral/shared/config/workspaces';
import { windowLog } from '@ostral/shared/logging/logger';
import { recordEventSpan } from '../telemetry/event-span';
import {
  handleLinks,
  handleZoomKeys,
  type LaunchFlags,
  reportCrashesAndHangs,
  retryFailedLoads,
  showWhenReady,
} from './window-behaviour';
import { mainWindowOptions } from './window-options';
import type { SavedWindow } from './window-state';
import type { Zoom } from './zoom';

/** A page on a slow computer needs some time to save what is being typed. */
const CLOSE_FALLBACK_MS = 10_000;

interface CreateWindowOptions extends LaunchFlags {
  /** Empty for the sign-in window. */
  workspaceId: string;
  /** Focused mode: a smaller window whose page hides its sidebars. */
  focused?: boolean;
  route?: string;
  bounds?: Rectangle;
}

interface WindowRecord {
  readonly window: HostWindow;
  workspaceId: string;
  route: string;
  focusedMode: boolean;
  /** As last seen, because a window that has closed can no longer be asked. */
  bounds: Rectangle;
  closeFallback?: NodeJS.Timeout;
}

interface WindowManagerEvents {
  /** A window was created or closed, or shows another workspace or route. */
  stateChanged: [];
  focusChanged: [windowId: number, focused: boolean];
}

function toSavedWindow({ workspaceId, bounds, route, focusedMode }: WindowRecord): SavedWindow {
  return { type: 'main', workspaceId, bounds, route, ...(focusedMode && { focused: true }) };
}

/** Owns the main windows, and the record of which workspace and route each shows. Keyed by page id. */
export class WindowManager {
  private readonly records = new Map<number, WindowRecord>();
  private readonly events = new Emitter<WindowManagerEvents>();
  private lastClosed: WindowRecord | undefined;
  private isAppEnding = false;

  readonly on = this.events.on;

  constructor(
    private readonly host: Host,
    private readonly zoom: Zoom,
  ) {}

  createWindow({
    workspaceId,
    focused = false,
    route = DEFAULT_WINDOW_ROUTE,
    bounds,
    ...flags
  }: CreateWindowOptions): HostWindow {
    const { host } = this;
    const window = host.windows.create(mainWindowOptions(host, focused, bounds));
    showWhenReady(host, window, flags);
    handleZoomKeys(host, window, this.zoom);
    handleLinks(host, window);
    retryFailedLoads(host, window);
    reportCrashesAndHangs(window, workspaceId);
    this.record(window, workspaceId, normalizeWindowRoute(route), focused);
    windowLog.info(`Created window for workspace ${workspaceId} (focused: ${focused})`);
    recordEventSpan('window.created', {
      'workspace.id': workspaceId,
      'window.focused': focused,
      'window.web_contents_id': window.id,
    });
    this.events.emit('stateChanged');
    return window;
  }

  createLoginWindow(options: Pick<CreateWindowOptions, keyof LaunchFlags | 'bounds'> = {}): HostWindow {
    return this.createWindow({ ...options, workspaceId: '', route: '/login' });
  }

  getWindow(id: number): HostWindow | null {
    return this.live(id)?.window ?? null;
  }

  /** The windows that have a workspace, which leaves out the sign-in window. */
  getAllWindows(): { window: HostWindow; workspaceId: string }[] {
    return this.managed().map(({ window, workspaceId }) => ({ window, workspaceId }));
  }

  getWindowByWorkspace(workspaceId: string): HostWindow | null {
    return this.managed().find((record) => record.workspaceId === workspaceId)?.window ?? null;
  }

  getAllWindowsForWorkspace(workspaceId: string): HostWindow[] {
    return this.managed()
      .filter((record) => record.workspaceId === workspaceId)
      .map(({ window }) => window);
  }

  /** A window that has no workspace and is not signing in is given the default one. */
  getWorkspaceForWindow(id: number): string | null {
    const registered = this.records.get(id)?.workspaceId;
    if (registered) return registered;
    if (isAuthWindowRoute(this.getRouteForWindow(id))) return null;
    const fallback = getDefaultWorkspace()?.id;
    if (!fallback) return null;
    // An overlay may ask too, but must not become a main window that is saved and restored.
    if (this.updateWindowContext(id, { workspaceId: fallback }))
      windowLog.warn(`Window ${id} had no workspace and was given ${fallback}`);
    return fallback;
  }

  getRouteForWindow(id: number): string {
    return this.records.get(id)?.route ?? DEFAULT_WINDOW_ROUTE;
  }

  updateWindowRoute(id: number, route: string): boolean {
    return this.updateWindowContext(id, { route });
  }

  /** False when the window is unknown or gone. */
  updateWindowContext(id: number, next: { workspaceId?: string; route?: string }): boolean {
    const record = this.live(id);
    if (!record) return false;
    const { workspaceId: oldWorkspaceId, route: oldRoute } = record;
    record.workspaceId = next.workspaceId ?? oldWorkspaceId;
    record.route = next.route === undefined ? oldRoute : normalizeWindowRoute(next.route);
    if (record.workspaceId !== oldWorkspaceId) {
      windowLog.info(`Updated window ${id} from workspace ${oldWorkspaceId} to ${record.workspaceId}`);
      recordEventSpan('window.workspace_switched', {
        'workspace.id': record.workspaceId,
        'workspace.previous_id': oldWorkspaceId,
        'window.web_contents_id': id,
      });
    }
    if (record.route !== oldRoute)
      windowLog.info(`Updated window ${id} route from ${oldRoute} to ${record.route}`);
    if (record.workspaceId !== oldWorkspaceId || record.route !== oldRoute) this.events.emit('stateChanged');
    return true;
  }

  focusOrCreateWindow(workspaceId: string): HostWindow {
    const window = this.getWindowByWorkspace(workspaceId);
    if (!window) return this.createWindow({ workspaceId });
    restoreAndFocus(window);
    return window;
  }

  /** Also reaches the sign-in window. False when no window is open. */
  focusFirstWindow(): boolean {
    const [first] = this.records.values();
    if (first) restoreAndFocus(first.window);
    return first !== undefined;
  }

  /** What the next start restores. Closing the last window is how most people quit, so that one is kept. */
  getWindowStates(): SavedWindow[] {
    if (!this.hasWindows() && this.lastClosed?.workspaceId) return [toSavedWindow(this.lastClosed)];
    return this.managed().map((record) => toSavedWindow({ ...record, bounds: record.window.getBounds() }));
  }

  hasWindows(): boolean {
    return this.records.size > 0;
  }

  /** Any window of the application, not only a main one. */
  getFocusedWindow(): HostWindow | null {
    return this.host.windows.getFocused() ?? null;
  }

  getLastActiveWindow(): HostWindow | null {
    return this.getFocusedWindow() ?? this.managed()[0]?.window ?? null;
  }

  setTrafficLightsVisible(id: number, visible: boolean): void {
    this.getWindow(id)?.setTrafficLightsVisible?.(visible);
  }

  /** The page is asked first, and answers with `forceCloseWindow` or `cancelClose`, or in time with `delayClose`. */
  closeWindow(id: number): void {
    this.getWindow(id)?.close();
  }

  forceCloseWindow(id: number): void {
    this.getWindow(id)?.destroy();
  }

  /** At the end of the application. Each page saves what is being typed, and no dialog keeps its window open. */
  async closeAll(): Promise<void> {
    this.isAppEnding = true;
    const closings = [...this.records.values()].map(({ window }) => {
      const closed = new Promise<void>((resolve) => window.on('closed', resolve));
      window.close();
      return closed;
    });
    await Promise.all(closings);
  }

  cancelClose(id: number): void {
    const record = this.records.get(id);
    if (!record) return;
    clearTimeout(record.closeFallback);
    record.closeFallback = undefined;
  }

  delayClose(id: number): void {
    this.records.get(id)?.closeFallback?.refresh();
  }

  private live(id: number): WindowRecord | undefined {
    const record = this.records.get(id);
    return record?.window.isDestroyed() ? undefined : record;
  }

  private managed(): WindowRecord[] {
    return [...this.records.values()].filter(
      ({ window, workspaceId }) => workspaceId && !window.isDestroyed(),
    );
  }

  private record(window: HostWindow, workspaceId: string, route: string, focusedMode: boolean): void {
    const record: WindowRecord = { window, workspaceId, route, focusedMode, bounds: window.getBounds() };
    this.records.set(window.id, record);
    const stopFollowingAppearance = this.host.appearance.on('changed', (dark) =>
      window.send('SYSTEM_THEME_CHANGED', dark),
    );
    const reportFocus = (focused: boolean) => {
      this.events.emit('focusChanged', window.id, focused);
      window.send('WINDOW_FOCUS_STATE', focused);
    };
    window.on('focus', () => reportFocus(true));
    window.on('blur', () => reportFocus(false));
    window.on('closeRequested', (event) => {
      record.bounds = window.getBounds();
      if (!window.isLive()) return;
      event.preventDefault();
      // A page that hangs must not keep its window open, however often it is asked.
      record.closeFallback ??= setTimeout(() => window.destroy(), CLOSE_FALLBACK_MS);
      window.send('WINDOW_CLOSE_REQUESTED', this.isAppEnding);
    });
    window.on('closed', () => {
      clearTimeout(record.closeFallback);
      stopFollowingAppearance();
      this.records.delete(window.id);
      this.lastClosed = record;
      this.events.emit('stateChanged');
      windowLog.info(`Window closed for workspace ${workspaceId}`);
      recordEventSpan('window.closed', {
        'workspace.id': workspaceId,
        'window.web_contents_id': window.id,
        'window.remaining_count': this.records.size,
      });
    });
  }
}

export function restoreAndFocus(window: HostWindow): void {
  if (window.isMinimized()) window.restore();
  window.focus();
}
