/*
 * Carries out the actions on a server that need no review, by calling the main process and telling
 * the user the outcome in a toast. Two of them start a chat session and share openSession, which
 * shows the session unless the user has moved on. The others refresh or check the server after a
 * change, so that the list follows what was done.
 */
import type { LocalMcpServerEntry, LocalMcpServerStatus } from '@ostral/core/local-mcp/server-records';
import { IpcCallError } from '../bridge-client/errors';
import { rpc } from '../bridge-client/requests';
import { navigateToSession } from '../routes/navigation';
import { sessionStore } from '../stores/session/session-store';
import { watchForMove } from '../stores/workspace/watch-for-move';
import { appToast } from '../ui/app-toast';
import { toastFailure } from '../ui/toast-failure';
import type { ServerChecks } from './use-server-checks';

export type ServerOperations = ReturnType<typeof createServerOperations>;

/** A refusal of the main process is a whole sentence. Anything else needs the title to make sense. */
function reportFailure(title: string, error: unknown): void {
  if (error instanceof IpcCallError) appToast.error(error.message);
  else toastFailure(title, error);
}

async function openSession(failureTitle: string, starting: Promise<{ sessionId: string }>): Promise<void> {
  // Must come before the first await, or a move made while the session starts would go unnoticed.
  const hasMovedOn = watchForMove();
  try {
    const { sessionId } = await starting;
    // Messages are loaded before the chat is shown. A move during this wait counts as well, since
    // the question is asked only afterwards.
    await sessionStore.ensureSessionMessagesLoaded(sessionId);
    if (!hasMovedOn()) navigateToSession(sessionId);
  } catch (error) {
    // Covers both the start of the session and the loading of its messages.
    reportFailure(failureTitle, error);
  }
}

/** What can be done to a server without a review. Each reports its own outcome in a toast, and none rejects. */
export function createServerOperations(
  workspaceId: string,
  { check, refresh }: Pick<ServerChecks, 'check' | 'refresh'>,
) {
  return {
    // A check the user asks for is forced and shows its errors.
    check: (server: LocalMcpServerEntry) => check(server, { force: true, showErrors: true }),

    async connectAccount(server: LocalMcpServerEntry) {
      try {
        const { status } = await rpc('localMcp.startOAuth', {
          workspaceId,
          scope: server.scope,
          key: server.key,
        });
        // No sign-in will follow in this case, so the server is checked at once to update its
        // status.
        if (status === 'already_authorized') {
          appToast.success('Account already connected');
          await check(server, { force: true });
        } else {
          // The sign-in is still open at this point, so no check follows here.
          appToast.success('Browser opened to connect account');
        }
      } catch (error) {
        reportFailure('Failed to start account connection', error);
      }
    },

    reconnect: (server: LocalMcpServerEntry, status: LocalMcpServerStatus) =>
      openSession(
        'Failed to start reconnect session',
        rpc('localMcp.reconnectServer', { workspaceId, server, status }),
      ),

    helpWithCredential: (server: LocalMcpServerEntry, slot: string) =>
      openSession(
        'Failed to start credential help session',
        rpc('localMcp.helpWithCredential', { workspaceId, server, slot }),
      ),

    async setEditToolsDisabled({ scope, key, configFingerprint }: LocalMcpServerEntry, disabled: boolean) {
      try {
        // The fingerprint goes along to say which version of the entry the user was looking at.
        const entry = { workspaceId, targetScope: scope, key, configFingerprint };
        await rpc('localMcp.setEditToolsDisabled', { ...entry, disabled });
        // Awaited before the toast, so the list is up to date when success is reported. If the
        // refresh fails, the failure toast appears instead.
        await refresh();
        appToast.success(disabled ? 'Edit tools disabled' : 'Edit tools enabled');
      } catch (error) {
        reportFailure('Failed to update MCP edit policy', error);
      }
    },

    async rotateCallbackPort() {
      try {
        await rpc('localMcp.rotateOAuthCallbackPort');
        appToast.success('Local MCP OAuth port rotated');
      } catch (error) {
        reportFailure('Failed to rotate Local MCP OAuth callback port', error);
      }
      // Stands after the catch, so the list is refreshed whether or not the port was rotated.
      await refresh();
    },
  };
}
