import { forkSession } from '@ostral/claude-agent-sdk/sessions';
import { ensureOstralSdkProcessEnv } from '@ostral/shared/agent/launch/sdk-config';
import { restoreCopiedTranscript } from '@ostral/shared/sessions/engine/copied-transcript';
import {
  findSdkSessionStoreFilePath,
  type SdkTranscriptBinding,
} from '@ostral/shared/sessions/engine/sdk-session-store';
import {
  type BoundSession,
  localClaudeSdkForkBindingFromSession,
  type ManagedClaudeRuntimeBinding,
  setLocalClaudeSdkRuntimeBinding,
} from './runtime-binding';

export type SessionRuntimeForkResult =
  | { provider: 'local-claude-sdk'; binding: { sdkSessionId: string; sdkCwd?: string } }
  | { provider: 'managed-claude'; binding: ManagedClaudeRuntimeBinding };

interface CopyOptions {
  /** The last message of the copy. */
  upToMessageId?: string;
  title?: string;
  /** Leaves out pictures and documents. */
  dropMedia?: boolean;
}

/** The rows of the copy keep their uuids. */
async function copyEngineSession(
  { sdkSessionId, sdkCwd }: SdkTranscriptBinding,
  { upToMessageId, title, dropMedia }: CopyOptions,
): Promise<SdkTranscriptBinding> {
  ensureOstralSdkProcessEnv();
  const options = { upToMessageId, title };
  // The transcript is filed elsewhere if the folder was a link that is gone, or has moved with another chat's.
  const copy = await forkSession(sdkSessionId, { ...options, dir: sdkCwd }).catch(() =>
    forkSession(sdkSessionId, options),
  );
  const path = await findSdkSessionStoreFilePath(copy.sessionId);
  if (!path) throw new Error(`The copy of engine session ${sdkSessionId} is gone`);
  await restoreCopiedTranscript(path, dropMedia);
  return { sdkSessionId: copy.sessionId, ...(sdkCwd && { sdkCwd }) };
}

/** Copies the engine's transcript, up to and including one message, into a new engine session. */
export async function forkSessionRuntimeFromMessage(
  source: BoundSession,
  upToMessageId: string,
  title: string,
): Promise<SessionRuntimeForkResult> {
  const binding = localClaudeSdkForkBindingFromSession(source);
  if (!binding) throw new Error('Cannot fork a session before it has an SDK session id');
  return {
    provider: 'local-claude-sdk',
    binding: await copyEngineSession(binding, { upToMessageId, title }),
  };
}

export function bindForkedSessionRuntime(session: BoundSession, fork: SessionRuntimeForkResult): void {
  if (fork.provider === 'local-claude-sdk') setLocalClaudeSdkRuntimeBinding(session, fork.binding);
  else session.runtimeBinding = fork.binding;
}

/** Gives a session an engine session of its own, which goes on from the same conversation. */
export async function copySessionRuntime(session: BoundSession, options: CopyOptions = {}): Promise<void> {
  const binding = localClaudeSdkForkBindingFromSession(session);
  if (binding) setLocalClaudeSdkRuntimeBinding(session, await copyEngineSession(binding, options));
}
