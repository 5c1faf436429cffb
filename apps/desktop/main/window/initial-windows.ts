/*
 * Chooses the windows to open at launch and on a later activation, from the saved window state and
 * the workspaces that exist now. Launching can open several windows, while an activation opens a
 * single one.
 */
import { DEFAULT_WINDOW_ROUTE } from '@ostral/contract/routes/window-route';
import { resolveWindowPlan } from '@ostral/core/workspaces/workspace-plans';
import { loadStoredConfig } from '@ostral/shared/config/config-file';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { mainLog } from '@ostral/shared/logging/logger';
import type { LaunchFlags } from './window-behaviour';
import type { WindowManager } from './window-manager';
import { loadWindowState } from './window-state';

/** Opens the windows of the last run, or else the default workspace's. False when there is no workspace. */
export function restoreWindows(windowManager: WindowManager, flags: LaunchFlags): boolean {
  const workspaces = getWorkspaces();
  // Entries of workspaces that no longer exist go before the plan is made, because the bounds are
  // looked up below by position in this same list.
  const saved = (loadWindowState()?.windows ?? []).filter(({ workspaceId }) =>
    workspaces.some(({ id }) => id === workspaceId),
  );
  const { windows } = resolveWindowPlan(saved, workspaces, loadStoredConfig()?.defaultWorkspaceId);
  for (const [index, { workspaceId, focused = false, route = DEFAULT_WINDOW_ROUTE }] of windows.entries()) {
    mainLog.info(`Restoring window: workspaceId=${workspaceId}, focused=${focused}, route=${route}`);
    // Pairs each planned window with its saved entry by index, which relies on the plan keeping
    // the order of `saved`. A default window planned from an empty list finds no bounds.
    windowManager.createWindow({ workspaceId, focused, route, bounds: saved[index]?.bounds, ...flags });
  }
  if (windows.length > 0) mainLog.info(`Created ${windows.length} window(s)`);
  return windows.length > 0;
}

/** For an activation while no window is open, as by the dock icon. */
export function reopenLastWindow(windowManager: WindowManager): void {
  const workspaces = getWorkspaces();
  const [first] = workspaces;
  if (windowManager.hasWindows()) return;
  if (!first) return void windowManager.createLoginWindow();
  const state = loadWindowState();
  // If the last focused workspace is gone, both `target` and `saved` are undefined, and the first
  // workspace opens on the default route.
  const target = workspaces.find(({ id }) => id === (state?.lastFocusedWorkspaceId ?? first.id));
  const saved = state?.windows.find(({ workspaceId }) => workspaceId === target?.id);
  windowManager.createWindow({ workspaceId: (target ?? first).id, route: saved?.route });
}
