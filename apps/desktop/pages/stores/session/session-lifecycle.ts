import type { RendererCreateSessionOptions } from '@ostral/contract/resources/sessions';
import type { SessionCommand, SessionCommandResult } from '@ostral/core/sessions/session-command';
import type { SessionSnapshot } from '@ostral/core/sessions/session-list-item';
import { ipcClient } from '../../bridge-client/ipc-client';
import { resource, rpc } from '../../bridge-client/requests';
import { navigateToSession } from '../../routes/navigation';
import { watchForMove } from '../workspace/watch-for-move';
import { getWorkspaceId } from '../workspace/workspace-state';
import { DEFAULT_SESSION_OPTIONS, type SessionComposerOptions } from './composer-options';
import { type ClientSession, normalizeSession } from './reducer/client-session';
import { forgetAnswers } from './session-drafts';
import { reportFailure, showFailure } from './session-failures';
import { sessionIdOf } from './session-handles';
import { ensureSessionMessagesLoaded, removeSessionLocally, setSession } from './session-loading';
import { withEntry } from './session-maps';
import { useSessionStore } from './session-state';

/** Runs any session command and answers its result. Rejects when the main process refuses it. */
export async function runCommand<Command extends SessionCommand>(
  handle: string,
  command: Command,
): Promise<SessionCommandResult<Command['type']>> {
  const result = await resource('sessions', 'update', { sessionId: sessionIdOf(handle), command });
  // The contract declares one result for all commands; which of them comes back follows from the command's type.
  return result as SessionCommandResult<Command['type']>;
}

/** Changes nothing here: the main process answers with a session event. It answers a failure when nothing was saved. */
export function persist(
  handle: string,
  command: SessionCommand,
  failure = `Failed to persist ${command.type}`,
): void {
  runCommand(handle, command).catch((error: unknown) => {
    // Looking at a chat marks it as read, which nobody asked for.
    if (command.type === 'markRead') reportFailure(failure, error);
    else showFailure(failure, error, 'Could not save the change to this chat');
  });
}

function adopt(record: SessionSnapshot): ClientSession {
  const session = normalizeSession(record);
  // The window may have moved on to another workspace while it waited.
  if (session.workspaceId === getWorkspaceId()) setSession(session.id, session);
  return session;
}

export async function createSession(
  workspaceId: string,
  options?: RendererCreateSessionOptions,
): Promise<ClientSession> {
  return adopt(await resource('sessions', 'create', { workspaceId, options }));
}

export async function forkAtMessage(handle: string, messageUuid: string): Promise<ClientSession> {
  const hasMovedOn = watchForMove();
  try {
    const fork = adopt(await runCommand(handle, { type: 'forkAtMessage', messageUuid }));
    if (!hasMovedOn()) navigateToSession(fork.id);
    return fork;
  } catch (error) {
    showFailure('Failed to fork session', error, 'Could not fork conversation');
    throw error;
  }
}

/** False when the user declined, or when the deletion failed, which they are told. */
export async function deleteSession(handle: string, skipConfirmation = false): Promise<boolean> {
  const sessionId = sessionIdOf(handle);
  const { meta: metas, drafts } = useSessionStore.getState();
  const meta = metas.get(sessionId);
  const draft = drafts.get(sessionId);
  const hasContent = meta?.lastFinalMessageId || meta?.name || meta?.messageCount;
  const holdsQueued = async () => (await ensureSessionMessagesLoaded(handle))?.runtime.pendingInputs.length;
  const mustAsk =
    !skipConfirmation &&
    Boolean(hasContent || draft?.input || draft?.attachments.length || (await holdsQueued()));
  try {
    if (mustAsk && !(await ipcClient.showDeleteSessionConfirmation(meta?.name || 'Untitled'))) return false;
    await resource('sessions', 'delete', { sessionId });
  } catch (error) {
    showFailure('Failed to delete session', error, 'Could not delete conversation');
    return false;
  }
  removeSessionLocally(sessionId);
  forgetAnswers(sessionId);
  rpc('session.deleteDraft', { sessionId }).catch((error: unknown) =>
    reportFailure('Failed to delete draft for deleted session', error),
  );
  return true;
}

/** Ultrathink changes at once. The other options are stored with the session, and change when it reports them. */
export function updateOptions(handle: string, change: Partial<SessionComposerOptions>): void {
  const sessionId = sessionIdOf(handle);
  const {
    ultrathinkEnabled,
    effort,
    contextWindowBeforeCompaction: value = null,
    imageModel: model,
  } = change;
  if (ultrathinkEnabled !== undefined) {
    useSessionStore.setState(({ options }) => ({
      options: withEntry(options, sessionId, {
        ...(options.get(sessionId) ?? DEFAULT_SESSION_OPTIONS),
        ultrathinkEnabled,
      }),
    }));
  }
  const store = (option: keyof SessionComposerOptions, command: SessionCommand) =>
    persist(sessionId, command, `Failed to persist updateOptions (${option})`);
  if ('effort' in change) store('effort', { type: 'setEffort', effort });
  if ('contextWindowBeforeCompaction' in change)
    store('contextWindowBeforeCompaction', { type: 'setContextWindowBeforeCompaction', value });
  if (model) store('imageModel', { type: 'setImageModel', model });
}
