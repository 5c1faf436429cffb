/*
 * Builds the session manager from the core services, then a janitor that works on it, and
 * registers both with the lifecycle. Windows, the Claude runtime and the test scenarios reach the
 * manager as functions, so each is looked up when it is needed. Session events go out to the
 * windows of a workspace, and the janitor reads back from the windows which sessions they show.
 */
import { extractSessionIdFromRoute } from '@ostral/contract/routes/window-route';
import { mainLog } from '@ostral/shared/logging/logger';
import { track } from '../../analytics/analytics';
import { toDraftFile } from '../../attachments/draft-file';
import { resolveClaudeRuntimeForMain } from '../../runtime/claude-runtime';
import { SessionJanitor } from '../../sessions/janitor/session-janitor';
import { SessionManager } from '../../sessions/session-manager';
import type { CoreServices } from './core';

export type SessionGroup = ReturnType<typeof createSessionGroup>;

/** Later groups hand their services to the manager through `sessionManager.connect`. */
export function createSessionGroup(services: CoreServices) {
  const { host, backend, lifecycle, windowManager, testControl, smoke } = services;
  const sessionManager = new SessionManager({
    windows: {
      // Answers one sender for each window that the workspace has at the moment of the call. A
      // list kept by the caller would miss windows opened later, so it has to be asked for anew.
      getSessionEventTargets: (workspaceId) =>
        windowManager
          .getAllWindowsForWorkspace(workspaceId)
          .map((window) => (event) => window.send('SESSION_EVENT', event)),
    },
    proxyUrl: backend.proxyUrl,
    backendUrl: backend.backendUrl,
    isPackaged: host.app.isPackaged,
    build: host.app,
    resolveClaudeRuntime: () => resolveClaudeRuntimeForMain(host.app),
    toDraftFile: (session, attachment) => toDraftFile(host.thumbnails, session, attachment),
    broadcastInvalidation: services.broadcastInvalidation,
    authProvider: services.authProvider,
    backendFetch: services.backendFetch,
    teamMemorySync: services.teamMemorySync,
    writingStyleSync: services.writingStyleSync,
    power: services.powerManager,
    trackEvent: track,
    testScenarios: {
      consumeAuthFailureScenario: () => testControl.consumeScenario('auth_fail_once_then_refresh'),
      consumeApiOutageScenario: () => testControl.consumeScenario('api_outage_529'),
    },
  });
  smoke.trace('startup.session-manager-created');
  lifecycle.add({
    name: 'sessions',
    start: () => sessionManager.initialize(),
    // The log line follows the await, so it appears only when the flush succeeded. A failed flush
    // rejects to whoever called it.
    async flush() {
      await sessionManager.flushAllSessions();
      mainLog.info('Flushed all pending session writes');
    },
    stop: () => sessionManager.cleanup(),
    isBusy: () => sessionManager.hasWorkUnderWay(),
  });
  const sessionJanitor = new SessionJanitor(sessionManager, () =>
    // With that of the last window, if the application goes on without one: it opens there again.
    windowManager.getWindowStates().map(({ route }) => extractSessionIdFromRoute(route)),
  );
  // A separate entry without `flush` or `isBusy`: pending writes and work under way are reported
  // by the manager's entry alone.
  lifecycle.add({
    name: 'the session janitor',
    start: () => sessionJanitor.start(),
    stop: () => sessionJanitor.stop(),
  });
  return { sessionManager, sessionJanitor };
}
