import { pick, pickDefined } from '@ostral/core/records/pick';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import { FORKED_SESSION_FIELDS } from '@ostral/core/sessions/session-fields';
import type { SessionSnapshot } from '@ostral/core/sessions/session-list-item';
import { isFinalAnswer } from '@ostral/core/transcript/turns';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { hydrateForkedTranscript } from '@ostral/shared/sessions/transcript/forked-transcript';
import { bindForkedSessionRuntime, forkSessionRuntimeFromMessage } from '../../session-runtime/local/fork';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import { buildForkSessionTitle } from '../turn/session-title';
import { copyForkedFiles } from './copy-forked-files';
import { createSession } from './create-session';
import { reloadAuthoritativeSession } from './read-sessions';

/** Makes a new session that continues a copy of the conversation up to one of its answers. */
export async function forkSessionAtMessage(
  context: SessionContext,
  sessionId: string,
  messageUuid: string,
): Promise<SessionSnapshot> {
  const source = context.sessions.require(sessionId);
  await context.ensureMessagesLoaded(source);
  if (isSessionActive(source)) throw new Error('Cannot fork a session while it is active');
  if (!source.entries.some((entry) => entry.uuid === messageUuid && isFinalAnswer(entry)))
    throw new Error(`Cannot fork from non-final assistant message: ${messageUuid}`);

  const title = buildForkSessionTitle(source);
  const runtime = await forkSessionRuntimeFromMessage(source, messageUuid, title);
  const { id } = await createSession(context, source.workspace.id, {
    name: title,
    ...pickDefined(source, FORKED_SESSION_FIELDS),
    llmConnection: getSelectedSessionConnectionSlug(source.connectionBinding),
  });
  const fork = context.sessions.get(id);
  if (!fork) throw new Error(`Forked Ostral session not found after create: ${id}`);

  bindForkedSessionRuntime(fork, runtime);
  Object.assign(fork, pick(source, FORKED_SESSION_FIELDS));
  const sourceFolder = getSessionPath(source.workspace.rootPath, source.id);
  fork.originalFolders = [...(source.originalFolders ?? []), sourceFolder];
  // The load finds the engine's copy through the sidecar.
  context.persistSession(fork);
  await reloadAuthoritativeSession(context, fork);
  fork.entries = await copyForkedFiles(
    hydrateForkedTranscript(fork.entries, source.entries),
    sourceFolder,
    getSessionPath(fork.workspace.rootPath, fork.id),
  );
  context.persistSession(fork);
  await context.flushSession(fork.id);
  return context.events.buildSessionSnapshot(fork);
}
