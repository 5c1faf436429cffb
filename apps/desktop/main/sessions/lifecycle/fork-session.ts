/*
 * Copies a conversation up to a chosen final answer into a new session, first in the engine and
 * then in the application's records. The engine's transcript is forked, a session is created and
 * bound to it, files and paths are carried over to its folder, and the rows are reloaded and
 * completed from the source's. The source's forks promise covers this whole time, and the eviction
 * of a session waits for it before it deletes the folder.
 */
import { pick, pickDefined } from '@ostral/core/records/pick';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import { FORKED_SESSION_FIELDS } from '@ostral/core/sessions/session-fields';
import type { SessionSnapshot } from '@ostral/core/sessions/session-list-item';
import { isFinalAnswer } from '@ostral/core/transcript/turns';
import { renameFolder } from '@ostral/shared/sessions/engine/rename-folder';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { hydrateForkedTranscript } from '@ostral/shared/sessions/transcript/forked-transcript';
import { copyForkedFiles } from '../../session-runtime/local/copy-forked-files';
import { bindForkedSessionRuntime, forkSessionRuntimeFromMessage } from '../../session-runtime/local/fork';
import { refileConversation } from '../../session-runtime/local/refile-conversation';
import { ensureLocalClaudeSdkCwdBinding, findFoldersOf } from '../../session-runtime/local/sdk-cwd-integrity';
import { isSessionActive } from '../session-activity';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { dropAgentOfFormerFolder } from '../turn/drop-agent';
import { versionsAt } from '../turn/known-files';
import { buildForkSessionTitle } from '../turn/session-title';
import { createSession } from './create-session';
import { reloadAuthoritativeSession } from './read-sessions';

const folderOf = ({ workspace, id }: SessionInstance) => getSessionPath(workspace.rootPath, id);

/** Makes a new session that continues a copy of the conversation up to one of its answers, with files of its own. */
export async function forkSessionAtMessage(
  context: SessionContext,
  sessionId: string,
  messageUuid: string,
): Promise<SessionSnapshot> {
  const source = context.sessions.require(sessionId);
  const fork = makeFork(context, source, messageUuid);
  // Joins this fork to earlier ones that may still be running. allSettled keeps a failure out of
  // the chain, so that it cannot make a deletion of the source reject, while the caller still gets
  // it from the returned promise.
  source.forks = Promise.allSettled([source.forks, fork]).then(() => {});
  return fork;
}

async function makeFork(
  context: SessionContext,
  source: SessionInstance,
  messageUuid: string,
): Promise<SessionSnapshot> {
  await context.ensureMessagesLoaded(source);
  await findFoldersOf(source);
  // Checked after the waits above, since a turn can start during them.
  if (isSessionActive(source)) throw new Error('Cannot fork a session while it is active');
  const answer = source.entries.find((entry) => entry.uuid === messageUuid && isFinalAnswer(entry));
  if (!answer) throw new Error(`Cannot fork from non-final assistant message: ${messageUuid}`);

  dropAgentOfFormerFolder(source);
  // It may have been moved since its agent last worked.
  await ensureLocalClaudeSdkCwdBinding(source, context);
  const title = buildForkSessionTitle(source);
  // Comes before createSession, so that a failure here leaves no empty session behind.
  const runtime = await forkSessionRuntimeFromMessage(source, messageUuid, title);
  const { id } = await createSession(context, source.workspace.id, {
    name: title,
    ...pickDefined(source, FORKED_SESSION_FIELDS),
    llmConnection: getSelectedSessionConnectionSlug(source.connectionBinding),
  });
  const fork = context.sessions.get(id);
  if (!fork) throw new Error(`Forked Ostral session not found after create: ${id}`);

  bindForkedSessionRuntime(fork, runtime);
  // createSession lays its own model settings over the options it gets, so the source's values are
  // set once more on the instance.
  Object.assign(fork, pick(source, FORKED_SESSION_FIELDS));
  const [from, to] = [folderOf(source), folderOf(fork)];
  // Works on the JSON text, so that paths are found at any depth and in keys, too, as in
  // fileVersions. The result shares no objects with the source. undefined has no JSON text, hence
  // the guards on the optional fields below.
  const inFork = <Part>(part: Part): Part => JSON.parse(renameFolder(JSON.stringify(part), from, to));
  fork.folders = source.folders?.map(inFork);
  fork.fileVersions = source.fileVersions && inFork(versionsAt(source, answer));
  await copyForkedFiles(from, to);
  await refileConversation(fork, { from, to });
  // The load finds the engine's copy through the sidecar.
  context.persistSession(fork);
  await reloadAuthoritativeSession(context, fork);
  // What the application adds to the rows names files, too: attachments and results.
  fork.entries = hydrateForkedTranscript(fork.entries, source.entries).map(inFork);
  // Persisted again, because the rows have changed since the reload, and flushed before the caller
  // gets the fork.
  context.persistSession(fork);
  await context.flushSession(fork.id);
  return context.events.buildSessionSnapshot(fork);
}
