/*
 * Builds the callbacks that set or clear the SDK session id bound to a session. Both run through
 * one helper, which reads the current binding, announces a changed id, writes the new binding into
 * the session, and then persists and flushes that session in this order.
 */
import type { Logger } from '@ostral/shared/logging/logger';
import {
  type BoundSession,
  localClaudeSdkRuntimeBindingFromSession,
  setLocalClaudeSdkRuntimeBinding,
} from './runtime-binding';

interface SdkSessionIdDeps<Session> {
  log: Pick<Logger, 'info'>;
  persistSession(session: Session): void;
  flushSession(sessionId: string): Promise<void>;
  beforeSessionIdChange?(nextSdkSessionId?: string): void;
}

export interface SdkSessionIdCallbacks {
  onSdkSessionIdUpdate(sdkSessionId: string, sdkCwd?: string): void;
  onSdkSessionIdCleared(): void;
}

/** The engine's session id is the only link to the conversation, so each change goes to disk at once. */
export function createLocalClaudeSdkSessionIdCallbacks<Session extends BoundSession>(
  session: Session,
  deps: SdkSessionIdDeps<Session>,
): SdkSessionIdCallbacks {
  const rebind = (sdkSessionId: string | undefined, logLine: string, sdkCwd?: string) => {
    const binding = localClaudeSdkRuntimeBindingFromSession(session);
    // Runs while the session still holds the old id. A repeated id skips the hook but is saved
    // again all the same.
    if (binding.sdkSessionId !== sdkSessionId) deps.beforeSessionIdChange?.(sdkSessionId);
    // A clear passes no sdkCwd, so the one already bound is kept.
    setLocalClaudeSdkRuntimeBinding(session, { sdkSessionId, sdkCwd: sdkCwd ?? binding.sdkCwd });
    deps.log.info(logLine);
    deps.persistSession(session);
    void deps.flushSession(session.id);
  };
  return {
    onSdkSessionIdUpdate: (id, sdkCwd) =>
      rebind(id, `SDK session ID captured for ${session.id}: ${id}`, sdkCwd),
    onSdkSessionIdCleared: () =>
      rebind(undefined, `SDK session ID cleared for ${session.id} (resume recovery)`),
  };
}
