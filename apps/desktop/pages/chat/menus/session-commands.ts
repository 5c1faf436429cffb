/*
 * Builds the handlers behind a session's menus. Each one is a plain function without arguments
 * that starts its work and returns at once; a rejection ends in a toast with the command's own
 * title. Answers whose outcome matters here pass through one check that turns a refusal into an
 * exception, so refused and failed commands take the same path. The handlers for sharing use one
 * toast id, so that a newer message replaces the older one.
 */
import { ipcClient } from '../../bridge-client/ipc-client';
import { useSessionStore } from '../../stores/session/session-state';
import { sessionStore } from '../../stores/session/session-store';
import { appToast } from '../../ui/app-toast';
import { toastFailure } from '../../ui/toast-failure';

/** The toast stands where the share menu opens, so the menu takes it away. */
export const SHARE_TOAST_ID = 'session-share';
/** A toast keeps whatever the last one of its id had, unless it says otherwise. */
const WITHOUT_LINK = { id: SHARE_TOAST_ID, description: undefined, action: undefined };

type Outcome = { success: true } | { success: false; error?: string };

/**
 * Callers see this signature only: it narrows the answer to its successful form, so that `path`,
 * `title` or `url` can be read from it.
 */
function accepted<Result extends Outcome>(result: Result): Extract<Result, { success: true }>;
function accepted(result: Outcome): Outcome {
  // Throwing hands the refusal to withFailureToast, and skips the success toast that follows in
  // the caller.
  if (!result.success) throw new Error(result.error);
  return result;
}

/** A command that tells the user why it failed, whether it was refused or never arrived. */
function withFailureToast(title: string, run: () => Promise<unknown>): () => void {
  return () => void run().catch((error: unknown) => toastFailure(title, error));
}

export function sessionCommands(sessionId: string) {
  return {
    onShowInFinder: withFailureToast('Failed to show folder', () =>
      sessionStore.runCommand(sessionId, { type: 'showInFinder' }),
    ),
    onCopyPath: withFailureToast('Failed to copy path', async () => {
      const { path } = accepted(await sessionStore.runCommand(sessionId, { type: 'copyPath' }));
      // Awaited before the toast, so that a refused clipboard is not announced as copied.
      await navigator.clipboard.writeText(path);
      appToast('Path copied to clipboard');
    }),
    onRefreshTitle: withFailureToast('Failed to refresh title', async () => {
      // Has to be read before the command runs, as the store may hold the new title afterwards.
      // Without a former name there is nothing to go back to, and no Undo.
      const former = useSessionStore.getState().meta.get(sessionId)?.name;
      const { title } = accepted(await sessionStore.runCommand(sessionId, { type: 'refreshTitle' }));
      appToast('Title refreshed', {
        description: title,
        action: former ? { label: 'Undo', onClick: () => sessionStore.rename(sessionId, former) } : undefined,
      });
    }),
    onRefreshDescription: withFailureToast('Failed to refresh description', async () => {
      const { description } = accepted(
        await sessionStore.runCommand(sessionId, { type: 'refreshDescription' }),
      );
      appToast('Description refreshed', { description });
    }),
  };
}

export function linkCommands(url: string) {
  // Made first because the toast of `copy` offers it as its action.
  const open = withFailureToast('Failed to open link', () => ipcClient.openUrl(url));
  const copy = withFailureToast('Failed to copy link', async () => {
    await navigator.clipboard.writeText(url);
    appToast('Link copied to clipboard', {
      id: SHARE_TOAST_ID,
      description: url,
      action: { label: 'Open', onClick: open },
    });
  });
  return { open, copy };
}

export function shareCommands(sessionId: string) {
  return {
    share: withFailureToast('Failed to share', async () => {
      const { url } = accepted(await sessionStore.runCommand(sessionId, { type: 'shareToViewer' }));
      // A success without an address would leave nothing to copy, so it is reported as a failure.
      if (!url) throw new Error('No link came back');
      // Not awaited: `copy` has a failure toast of its own, so a clipboard error after sharing
      // says that the copying failed, not the sharing.
      linkCommands(url).copy();
    }),
    update: withFailureToast('Failed to update share', async () => {
      accepted(await sessionStore.runCommand(sessionId, { type: 'updateShare' }));
      appToast('Share updated', WITHOUT_LINK);
    }),
    revoke: withFailureToast('Failed to stop sharing', async () => {
      accepted(await sessionStore.runCommand(sessionId, { type: 'revokeShare' }));
      // The toast from sharing may still be up under this id, and its address and Open button must
      // not survive in this one.
      appToast('Sharing stopped', WITHOUT_LINK);
    }),
  };
}
