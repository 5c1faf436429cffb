import { existsSync } from 'node:fs';
import { cp, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { Workspace } from '@ostral/core/config/stored-config';
import { toError } from '@ostral/core/errors/error-message';
import { makeWorkingFolder } from '@ostral/shared/agent/launch/working-folder';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import type { Logger } from '@ostral/shared/logging/logger';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import { sdkProjectDirFromCwd } from '@ostral/shared/sessions/engine/sdk-session-store';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { updateSessionMetadata } from '@ostral/shared/sessions/storage';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { getWorkspaceSessionsPath } from '@ostral/shared/workspaces/workspace-paths';
import {
  type BoundSession,
  type LocalClaudeSdkBindingFields,
  localClaudeSdkRuntimeBindingFromSession,
  resolveLocalClaudeSdkTranscriptPath,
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

type LaunchedSession = BoundSession & { workspace: Pick<Workspace, 'rootPath'>; workingDirectory?: string };

/**
 * Finds a chat's own folder when it, its workspace or the configuration folder was moved or copied, as to another
 * computer. The engine looks for a transcript under the folder's path, so it is filed there too.
 */
async function followMovedSessionFolder(session: LaunchedSession): Promise<void> {
  const { rootPath } = session.workspace;
  const sessionsPath = getWorkspaceSessionsPath(rootPath);
  const binding = localClaudeSdkRuntimeBindingFromSession(session);
  const { sdkCwd } = binding;
  if (!sdkCwd || basename(dirname(sdkCwd)) !== basename(sessionsPath)) return;
  const movedCwd = join(sessionsPath, basename(sdkCwd));
  if (movedCwd === sdkCwd || !existsSync(movedCwd)) return;
  const transcriptPath = await resolveLocalClaudeSdkTranscriptPath(session);
  if (transcriptPath) {
    // The original of a copied workspace may be open here as well.
    const isShared = getWorkspaces().some((workspace) => pathStartsWith(sdkCwd, workspace.rootPath));
    // What its sub-agents wrote is in a folder beside it.
    for (const path of [transcriptPath, transcriptPath.replace(/\.jsonl$/, '')]) {
      const target = join(sdkProjectDirFromCwd(movedCwd), basename(path));
      if (!existsSync(path) || existsSync(target)) continue;
      await cp(path, target, { recursive: true, preserveTimestamps: true });
      if (!isShared) await rm(path, { recursive: true });
    }
  }
  if (session.workingDirectory === sdkCwd) session.workingDirectory = movedCwd;
  setLocalClaudeSdkRuntimeBinding(session, { ...binding, sdkCwd: movedCwd });
  const { workingDirectory } = session;
  await updateSessionMetadata(rootPath, session.id, { sdkCwd: movedCwd, workingDirectory });
}

/** Run before each launch: the engine can resume a session only in the folder where it began. */
export async function ensureLocalClaudeSdkCwdBinding(
  session: LaunchedSession,
  { log }: { log: Pick<Logger, 'warn'> },
): Promise<void> {
  await followMovedSessionFolder(session);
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
