import { forkSession } from '@ostral/claude-agent-sdk/sessions';
import { ensureOstralSdkProcessEnv } from '@ostral/shared/agent/launch/sdk-config';
import {
  type BoundSession,
  localClaudeSdkForkBindingFromSession,
  type ManagedClaudeRuntimeBinding,
  setLocalClaudeSdkRuntimeBinding,
} from './runtime-binding';

export type SessionRuntimeForkResult =
  | { provider: 'local-claude-sdk'; binding: { sdkSessionId: string; sdkCwd?: string } }
  | { provider: 'managed-claude'; binding: ManagedClaudeRuntimeBinding };

/** Copies the engine's transcript, up to and including one message, into a new engine session. */
export async function forkSessionRuntimeFromMessage(
  source: BoundSession,
  upToMessageId: string,
  title: string,
): Promise<SessionRuntimeForkResult> {
  const binding = localClaudeSdkForkBindingFromSession(source);
  if (!binding) throw new Error('Cannot fork a session before it has an SDK session id');
  const { sdkSessionId, sdkCwd } = binding;

  ensureOstralSdkProcessEnv();
  const fork = await forkSession(sdkSessionId, { ...(sdkCwd && { dir: sdkCwd }), upToMessageId, title });
  return {
    provider: 'local-claude-sdk',
    binding: { sdkSessionId: fork.sessionId, ...(sdkCwd && { sdkCwd }) },
  };
}

export function bindForkedSessionRuntime(session: BoundSession, fork: SessionRuntimeForkResult): void {
  if (fork.provider === 'local-claude-sdk') setLocalClaudeSdkRuntimeBinding(session, fork.binding);
  else session.runtimeBinding = fork.binding;
}
