/*
 * Wires the real window manager, zoom and workspace context controller together on an in-memory
 * host, for tests. Manager events drive the controller, so a state change persists the window
 * contexts and a focus change updates the viewed session. What the controller reports about
 * sessions ends up in a map that tests can read.
 */
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { setBroadcastWindows } from '../ipc/broadcast';
import { WorkspaceContextController } from '../workspace/workspace-context-controller';
import { WindowManager } from './window-manager';
import { createZoom } from './zoom';

/** A window manager and its context controller on a host without a screen, saving as the application does. */
export function setUpWindows(host = createMemoryHost()) {
  setBroadcastWindows(host.windows);
  const zoom = createZoom(host.windows);
  const windowManager = new WindowManager(host, zoom);
  // Workspace id to the session last reported for it, with null for none.
  const viewing = new Map<string, string | null>();
  const contexts = new WorkspaceContextController(windowManager, {
    watchWorkspace: () => {},
    setActiveViewingSession: (sessionId, workspaceId) => viewing.set(workspaceId, sessionId),
  });
  windowManager.on('stateChanged', () => contexts.persistAllWindowContexts());
  windowManager.on('focusChanged', (id) => contexts.handleWindowFocusChange(id));
  function open(options: Parameters<WindowManager['createWindow']>[0]) {
    // Looks the window up in the host by id, so tests get the host's own window object.
    const window = host.windows.get(windowManager.createWindow(options).id);
    if (!window) throw new Error('The window was not created');
    return window;
  }
  return { host, zoom, windowManager, contexts, viewing, open };
}
