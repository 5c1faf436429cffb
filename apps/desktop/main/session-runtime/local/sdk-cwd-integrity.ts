import { existsSync } from 'node:fs';
import type { Workspace } from '@ostral/core/config/stored-config';
import { toError } from '@ostral/core/errors/error-message';
import { makeWorkingFolder } from '@ostral/shared/agent/launch/working-folder';
import type { Logger } from '@ostral/shared/logging/logger';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { updateSessionMetadata } from '@ostral/shared/sessions/storage';
import { recordError } from '@ostral/shared/telemetry/record-error';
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

/** Run before each launch: the engine can resume a session only in the folder where it began. */
export async function ensureLocalClaudeSdkCwdBinding(
  session: BoundSession & { workspace: Pick<Workspace, 'rootPath'> },
  { log }: { log: Pick<Logger, 'warn'> },
): Promise<void> {
  const { rootPath } = session.workspace;
  const binding = localClaudeSdkRuntimeBindingFromSession(session);
  const integrity = ensureSdkCwdIntegrity({
    ...binding,
    defaultSdkCwd: getSessionPath(rootPath, session.id),
  });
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
