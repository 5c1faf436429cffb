/*
 * Starts a session manager for a test and puts the RPC handlers and the sessions resource over it,
 * with mocks in place of the broadcasts and the folder opener. The returned open function creates
 * a session and binds the usual calls to its id, so a test drives the session as a page would.
 * What the manager pushes is read back from the same app object.
 */
import type { CreateSessionOptions } from '@ostral/core/sessions/create-session-options';
import type { SessionUpdatePatch } from '@ostral/core/sessions/session-event';
import { onTestFinished, vi } from 'vitest';
import { WINDOW_WEB_CONTENTS_ID_PARAM } from '../../ipc/handlers';
import { startSessionManager } from '../session-manager.fixture';
import { createSessionRpcs } from './session-rpc';
import { createSessionsHandler } from './sessions-resource';

/** A session manager on the real engine, behind the handlers that the pages call. */
export async function startSessionHandlers() {
  const app = await startSessionManager();
  const { manager: sessionManager } = app;
  const filesChanged = vi.fn();
  const rpc = createSessionRpcs({
    sessionManager,
    broadcastFilesChanged: filesChanged,
  });
  const resource = createSessionsHandler({
    sessionManager,
    showItemInFolder: vi.fn(),
    broadcastInvalidation: vi.fn(),
  });
  onTestFinished(async () => void (await rpc['session.unwatchFiles'](undefined)));

  async function open(options?: CreateSessionOptions) {
    const session = await app.create(options);
    const sessionId = session.id;
    return {
      sessionId,
      session,
      command: (command: unknown) =>
        resource.update({ sessionId, command, [WINDOW_WEB_CONTENTS_ID_PARAM]: 1 }),
      send: (message: string) => rpc['session.sendMessage']({ sessionId, message }),
      // Filters app.pushed anew at each call, so patches pushed after open are included, flattened
      // in order of arrival.
      patches: (): SessionUpdatePatch[] =>
        app.pushed.flatMap((event) =>
          event.type === 'ostral_update' && event.sessionId === sessionId ? event.patch : [],
        ),
    };
  }
  return { ...app, context: sessionManager.context, rpc, filesChanged, open };
}
