import { renameSession, tagSession } from '@ostral/claude-agent-sdk/sessions';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { ensureOstralSdkProcessEnv } from '@ostral/shared/agent/launch/sdk-config';
import { sessionLog } from '@ostral/shared/logging/logger';
import { type BoundSession, localClaudeSdkRuntimeBindingFromSession } from './runtime-binding';

/** Usual in a first turn: the engine names its session before it writes the transcript. */
const UNKNOWN_SESSION = /Session.*not found in project directory/s;

async function mirror(
  session: BoundSession,
  operation: string,
  write: (sdkSessionId: string, options?: { dir: string }) => Promise<void>,
): Promise<boolean> {
  const { sdkSessionId, sdkCwd } = localClaudeSdkRuntimeBindingFromSession(session);
  if (!sdkSessionId) return false;
  try {
    ensureOstralSdkProcessEnv();
    await write(sdkSessionId, sdkCwd ? { dir: sdkCwd } : undefined);
    return true;
  } catch (error) {
    if (!UNKNOWN_SESSION.test(toErrorMessage(error)))
      sessionLog.warn(`${operation} failed for ${sdkSessionId}`, error);
    return false;
  }
}

/** Gives the engine's transcript the title that the application shows. Never fails; false when nothing was written. */
export async function mirrorSessionRuntimeTitle(session: BoundSession, title: string): Promise<boolean> {
  return (
    title.trim() !== '' &&
    mirror(session, 'renameSession', (id, options) => renameSession(id, title, options))
  );
}

/** The same for the label, which the engine calls a tag. */
export function mirrorSessionRuntimeLabel(
  session: BoundSession,
  label: string | null | undefined,
): Promise<boolean> {
  return mirror(session, 'tagSession', (id, options) => tagSession(id, label ?? null, options));
}
