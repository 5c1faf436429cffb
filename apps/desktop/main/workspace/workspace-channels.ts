/*
 * Connects the window and workspace requests of the pages to the objects that carry them out. A
 * handler takes the window from the sender's id, so a page acts on its own window, and arguments
 * that pages supply are parsed before they are passed on. Workspace switches go through the
 * transition coordinator, while reading a context and reporting a route go to the context
 * controller. Analytics, tracing and team memory sync are added around those calls.
 */
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { Host } from '@ostral/host/host';
import { ipcLog } from '@ostral/shared/logging/logger';
import { perf } from '@ostral/shared/perf/perf';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { z } from 'zod';
import { track } from '../analytics/analytics';
import type { TeamMemorySync } from '../sync/team-memory-sync';
import type { WindowManager } from '../window/window-manager';
import type { WorkspaceContextController } from './workspace-context-controller';
import type { WorkspaceTransitionCoordinator } from './workspace-transitions';

interface WorkspaceChannelDeps {
  host: Host;
  windowManager: WindowManager;
  workspaceContextController: WorkspaceContextController;
  workspaceTransitions: WorkspaceTransitionCoordinator;
  teamMemorySync: Pick<TeamMemorySync, 'sync'>;
}

const text = z.string();

export function registerWorkspaceChannels({
  host,
  windowManager,
  workspaceContextController: contexts,
  workspaceTransitions,
  teamMemorySync,
}: WorkspaceChannelDeps): void {
  const { channels } = host;
  // Lives as long as this registration, so a workspace is reported once however many windows or
  // reloads ask for it.
  const reportedAsOpened = new Set<string>();

  channels.handle('GET_WINDOW_CONTEXT', ({ id }) => {
    // More than a read: a window without a workspace may be given the default one here.
    const context = contexts.ensureWindowHasWorkspace(id);
    const { workspaceId } = context;
    if (workspaceId) {
      if (!reportedAsOpened.has(workspaceId))
        track('desktop_workspace_opened', { workspace_id: workspaceId });
      reportedAsOpened.add(workspaceId);
      contexts.watchWorkspace(workspaceId);
    }
    return context;
  });

  channels.handle('SWITCH_WORKSPACE', ({ id }, target) => {
    // The target may be a name as well as an id, so later code compares against the id in the
    // resulting context.
    const workspaceId = text.parse(target);
    return withSpan('ipc.switchWorkspace', { workspaceId }, (span) => {
      const timing = perf.span('ipc.switchWorkspace', { workspaceId });
      // Must be read before the switch, which overwrites it.
      const oldId = windowManager.getWorkspaceForWindow(id);
      span.setAttribute('workspace.old_id', oldId ?? 'none');
      try {
        const context = workspaceTransitions.switchWindowWorkspace(id, workspaceId);
        // Syncs when the window really left one workspace for another, not on its first workspace
        // or a switch to the same one. The page doesn't wait for the sync, and a failure is just
        // logged.
        if (oldId && oldId !== context.workspaceId) {
          teamMemorySync
            .sync()
            .catch((error) => ipcLog.warn('[TeamMemory] Workspace switch sync failed: ', error));
        }
        return context;
      } catch (error) {
        span.setAttributes({ 'workspace.switch_rejected': true, 'workspace.old_id': oldId ?? '' });
        ipcLog.warn(`Switch workspace rejected: ${toErrorMessage(error)}`);
        // Rethrown so that the page learns that the switch was rejected.
        throw error;
      } finally {
        timing.end();
      }
    });
  });

  channels.handle('OPEN_WORKSPACE', (_sender, workspaceId) => {
    host.app.focus();
    windowManager.focusOrCreateWindow(text.min(1).parse(workspaceId));
  });
  // Discards the returned context, so the page gets no value back.
  channels.handle('SET_WINDOW_ROUTE', ({ id }, route) => void contexts.setWindowRoute(id, text.parse(route)));
  channels.handle('GET_WINDOW_MODE', () => 'main');
  channels.handle('CLOSE_WINDOW', ({ id }) => windowManager.closeWindow(id));
  channels.handle('WINDOW_CONFIRM_CLOSE', ({ id }) => windowManager.forceCloseWindow(id));
  channels.handle('WINDOW_CANCEL_CLOSE', ({ id }) => windowManager.cancelClose(id));
  channels.handle('WINDOW_DELAY_CLOSE', ({ id }) => windowManager.delayClose(id));
  // Accepts a real boolean; the text "true" is rejected.
  channels.handle('WINDOW_SET_TRAFFIC_LIGHTS', ({ id }, visible) =>
    windowManager.setTrafficLightsVisible(id, z.boolean().parse(visible)),
  );
  channels.handle('OPEN_FOLDER_DIALOG', () => host.dialogs.openFolder({ title: 'Select Working Directory' }));
}
