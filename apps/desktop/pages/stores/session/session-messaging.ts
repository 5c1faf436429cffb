import type { RendererSendMessageOptions } from '@ostral/contract/rpc/session';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { create } from 'zustand';
import { rpc } from '../../bridge-client/requests';
import { reportActionFailure } from '../../telemetry/report-action-failure';
import { logTurnTiming } from '../../telemetry/turn-timing';
import { countSentMessage } from '../app/live-chat-invite-store';
import { useDataStore } from '../data/data-state';
import { getWorkspaceId } from '../workspace/workspace-state';
import { buildMessageBadges } from './message-badges';
import { takeMissingFiles } from './missing-files';
import { addAttachment, keepInSavedDraft } from './session-drafts';
import { showFailure } from './session-failures';
import { getSession, sessionIdOf } from './session-handles';
import { updateOptions } from './session-lifecycle';
import { ensureSessionMessagesLoaded } from './session-loading';
import { useSessionStore } from './session-state';
import { storeAttachments } from './store-attachments';

export interface MessageExtras
  extends Pick<RendererSendMessageOptions, 'skillSlugs' | 'badges' | 'priority' | 'onboardingNextSteps'> {
  attachments?: readonly FileAttachment[];
}

/** By session, settles once the newest message can go out, which no later one may overtake. */
const onTheirWay = new Map<string, Promise<void>>();

/** By session, how often its agent was stopped from here. What waited then is for the user to send. */
export const useStops = create<Record<string, number>>(() => ({}));

/** A message goes out once its chat has been read, its files are stored and the earlier ones have gone. */
const mustWait = (sessionId: string, attachments: readonly FileAttachment[]) =>
  onTheirWay.has(sessionId) ||
  attachments.length > 0 ||
  !useSessionStore.getState().loadedSessions.has(sessionId);

/** Answers the stored files. */
async function waitForTurn(...[sessionId, attachments, message]: Parameters<typeof storeAttachments>) {
  const earlier = onTheirWay.get(sessionId);
  const own = Promise.withResolvers<void>();
  onTheirWay.set(sessionId, own.promise);
  const letGo = keepInSavedDraft(sessionId, message, attachments);
  // Begun at once: the files go to the workspace that the window shows, which may soon be another.
  const storing = attachments.length > 0 ? storeAttachments(sessionId, attachments, message) : undefined;
  try {
    await Promise.allSettled([ensureSessionMessagesLoaded(sessionId), storing, earlier]);
    return await storing;
  } finally {
    letGo();
    own.resolve();
    if (onTheirWay.get(sessionId) === own.promise) onTheirWay.delete(sessionId);
  }
}

/** Hands a message to the main process, and rejects when it is refused. What comes of it arrives as session events. */
export async function deliverMessage(
  handle: string,
  message: string,
  extras: MessageExtras = {},
): Promise<void> {
  const { attachments = [], badges: callerBadges = [], ...sendOptions } = extras;
  const sessionId = sessionIdOf(handle);
  const workspaceId = getWorkspaceId() ?? '';
  const ultrathinkEnabled = useSessionStore.getState().options.get(sessionId)?.ultrathinkEnabled ?? false;
  logTurnTiming('renderer.submit', sessionId, { msgLen: message.length });

  const badges = buildMessageBadges(message, callerBadges, useDataStore.getState().skills);
  const stopsBefore = useStops.getState()[sessionId];
  // Any other goes at once, before the page draws it.
  const { stored: storedAttachments, leftOver = [] } =
    (mustWait(sessionId, attachments) && (await waitForTurn(sessionId, attachments, message))) || {};
  if (useStops.getState()[sessionId] !== stopsBefore) throw new Error('You pressed Stop before it could go.');
  // One that was attached after all, at the second try, is there.
  const missingFiles = takeMissingFiles(sessionId).filter(
    (missing) => !storedAttachments?.some(({ name }) => name === missing),
  );
  const options = {
    ...sendOptions,
    ultrathinkEnabled,
    ...(badges.length > 0 && { badges }),
    ...(missingFiles.length > 0 && { missingFiles }),
  };
  logTurnTiming('renderer.ipc-out-start', sessionId);
  await rpc('session.sendMessage', { sessionId, workspaceId, message, storedAttachments, options });
  logTurnTiming('renderer.ipc-out-done', sessionId);
  // A file that could not go along is still to be sent, and may be a pasted text that is nowhere else.
  for (const file of leftOver) addAttachment(sessionId, file);
  countSentMessage();
  if (ultrathinkEnabled) updateOptions(sessionId, { ultrathinkEnabled: false });
}

/** Never rejects. False means that the user has been shown why, and the caller should give them their text back. */
export async function sendMessage(handle: string, message: string, extras?: MessageExtras): Promise<boolean> {
  try {
    await deliverMessage(handle, message, extras);
    return true;
  } catch (error) {
    showFailure('Failed to send message', error);
    return false;
  }
}

export async function retryLastMessage(handle: string): Promise<void> {
  const session = getSession(handle);
  if (session?.runtime.sessionState !== 'idle') return;
  await rpc('session.retryLastMessage', { sessionId: session.id }).catch((error: unknown) =>
    showFailure('Failed to retry message', error),
  );
}

export async function cancelProcessing(handle: string, { silent = false } = {}): Promise<void> {
  const sessionId = sessionIdOf(handle);
  if (!silent) useStops.setState((stops) => ({ [sessionId]: (stops[sessionId] ?? 0) + 1 }));
  await rpc('session.cancel', { sessionId, silent }).catch((error: unknown) =>
    reportActionFailure(
      'Failed to cancel processing',
      'cancel_processing_failed',
      error,
      'Failed to stop the agent',
    ),
  );
}
