import { existsSync } from 'node:fs';
import { basename, dirname } from 'node:path';
import type { Workspace } from '@ostral/core/config/stored-config';
import { toError } from '@ostral/core/errors/error-message';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { makeWorkingFolder } from '@ostral/shared/agent/launch/working-folder';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { findFolder, isFolderThere, WAKE_MS } from '@ostral/shared/files/folder-reach';
import type { Logger } from '@ostral/shared/logging/logger';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { realPathOrSelf } from '@ostral/shared/sessions/engine/sdk-session-store';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { readSidecarInFolder } from '@ostral/shared/sessions/sidecar';
import { updateSessionMetadata } from '@ostral/shared/sessions/storage';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { copyForkedFiles } from './copy-forked-files';
import { refileConversation } from './refile-conversation';
import {
  type BoundSession,
  type LocalClaudeSdkBindingFields,
  localClaudeSdkRuntimeBindingFromSession,
  setLocalClaudeSdkRuntimeBinding,
} from './runtime-binding';

type SdkCwdIntegrity =
  | { status: 'unbound' }
  | { status: 'present' | 'created'; sdkCwd: string }
  | { status: 'failed'; sdkCwd: string; cause: Error };

function ensureSdkCwdIntegrity(
  input: LocalClaudeSdkBindingFields & { defaultSdkCwd: string },
): SdkCwdIntegrity {
  if (!input.sdkSessionId) return { status: 'unbound' };
  const sdkCwd = input.sdkCwd ?? input.defaultSdkCwd;
  if (existsSync(sdkCwd)) return { status: 'present', sdkCwd };
  try {
    makeWorkingFolder(sdkCwd);
    return { status: 'created', sdkCwd };
  } catch (error) {
    return { status: 'failed', sdkCwd, cause: toError(error) };
  }
}

type LaunchedSession = BoundSession & {
  workspace: Pick<Workspace, 'rootPath'>;
  workingDirectory?: string;
  entries?: SessionEntry[];
};

/** A chat works in its own folder, also when that is a copy of another's, or was moved, as to another computer. */
async function workInOwnFolder(session: LaunchedSession): Promise<void> {
  const { rootPath } = session.workspace;
  const ownCwd = getSessionPath(rootPath, session.id);
  const { sdkSessionId, sdkCwd } = localClaudeSdkRuntimeBindingFromSession(session);
  if (!sdkCwd || sdkCwd === ownCwd || !existsSync(ownCwd)) return;
  const [folder, ownFolder] = [dirname(sdkCwd), dirname(ownCwd)];
  const wasOwn = basename(sdkCwd) === session.id && basename(folder) === basename(ownFolder);
  const isOriginals = folder === ownFolder && session.workingDirectory !== sdkCwd;
  if (!wasOwn && !isOriginals) return;
  // Earlier versions had a fork's agent work in the folder of the original.
  if (isOriginals && existsSync(sdkCwd)) await copyForkedFiles(sdkCwd, ownCwd);
  // The original of a copied workspace may be open here as well.
  const isOpen = getWorkspaces().some((workspace) => pathStartsWith(sdkCwd, workspace.rootPath));
  const isShared = isOpen && readSidecarInFolder(sdkCwd)?.sdkSessionId === sdkSessionId;
  await refileConversation(session, { from: sdkCwd, to: ownCwd, isShared });
  const { workingDirectory } = session;
  await updateSessionMetadata(rootPath, session.id, { sdkCwd: ownCwd, workingDirectory });
}

/** Await this before a chat's agent is made ready, which looks at its folders many times. */
export async function findFoldersOf(session: BoundSession & { workingDirectory?: string }): Promise<void> {
  const folders = [session.workingDirectory, localClaudeSdkRuntimeBindingFromSession(session).sdkCwd];
  await Promise.all(folders.map((folder) => folder && findFolder(expandPath(folder), WAKE_MS)));
}

/** The folder in which the engine holds the session's conversation, if there is no such folder any more. */
export function lostEngineFolder(session: BoundSession): string | undefined {
  const { sdkSessionId, sdkCwd } = localClaudeSdkRuntimeBindingFromSession(session);
  return sdkSessionId && sdkCwd && !isFolderThere(sdkCwd) ? sdkCwd : undefined;
}

/**
 * A conversation whose folder is gone goes on in the chat's own. One made anew under the old name would be empty, and
 * pass for the user's in every other chat there.
 */
async function leaveLostFolder(session: LaunchedSession): Promise<void> {
  const { rootPath } = session.workspace;
  const ownCwd = getSessionPath(rootPath, session.id);
  const from = lostEngineFolder(session);
  if (!from || from === ownCwd) return;
  await refileConversation(session, { from, to: ownCwd, keepsPaths: true });
  await updateSessionMetadata(rootPath, session.id, { sdkCwd: ownCwd });
}

/** The folder that the user has chosen for the chat since its engine began to work in another. */
export function newlyChosenFolder(session: BoundSession & { workingDirectory?: string }): string | undefined {
  const { sdkSessionId, sdkCwd } = localClaudeSdkRuntimeBindingFromSession(session);
  if (!sdkSessionId || !sdkCwd || !session.workingDirectory) return undefined;
  const chosen = expandPath(session.workingDirectory);
  if (chosen === sdkCwd || !isFolderThere(chosen)) return undefined;
  const isSame = isFolderThere(sdkCwd) && realPathOrSelf(chosen) === realPathOrSelf(sdkCwd);
  return isSame ? undefined : chosen;
}

/**
 * The agent works where the chat says, by the instructions there. Call this only while the chat has no agent, whose
 * engine would go on writing in the former place.
 */
export async function workInChosenFolder(session: LaunchedSession): Promise<void> {
  const to = newlyChosenFolder(session);
  const { sdkCwd: from } = localClaudeSdkRuntimeBindingFromSession(session);
  if (!to || !from) return;
  await refileConversation(session, { from, to, keepsPaths: true });
  await updateSessionMetadata(session.workspace.rootPath, session.id, { sdkCwd: to });
}

/** Run before each launch: the engine can resume a session only in the folder where it began. */
export async function ensureLocalClaudeSdkCwdBinding(
  session: LaunchedSession,
  { log }: { log: Pick<Logger, 'warn'> },
): Promise<void> {
  await workInOwnFolder(session);
  await leaveLostFolder(session);
  const { rootPath } = session.workspace;
  const binding = localClaudeSdkRuntimeBindingFromSession(session);
  const defaultSdkCwd = getSessionPath(rootPath, session.id);
  const integrity = ensureSdkCwdIntegrity({ ...binding, defaultSdkCwd });
  if (integrity.status === 'unbound') return;

  const { sdkCwd } = integrity;
  if (integrity.status === 'failed') {
    const { cause } = integrity;
    recordError(cause, {
      'error.type': 'sdk_cwd_integrity_failed',
      'session.id': session.id,
      'sdk.session_id': binding.sdkSessionId,
      'sdk.cwd': sdkCwd,
    });
    throw cause;
  }
  if (integrity.status === 'created')
    log.warn(`Recreated missing SDK cwd for session ${session.id}: ${sdkCwd}`);
  if (binding.sdkCwd !== sdkCwd) {
    setLocalClaudeSdkRuntimeBinding(session, { ...binding, sdkCwd });
    await updateSessionMetadata(rootPath, session.id, { sdkCwd });
  }
}
