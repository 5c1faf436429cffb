import { forkSession } from '@ostral/claude-agent-sdk/sessions';
import { sleep } from '@ostral/core/async/delay';
import { isRecord } from '@ostral/core/json/is-record';
import { ensureOstralSdkProcessEnv } from '@ostral/shared/agent/launch/sdk-config';
import { asMessageRow, type EngineRow } from '@ostral/shared/sessions/engine/classify-user-row';
import { restoreCopiedTranscript } from '@ostral/shared/sessions/engine/copied-transcript';
import {
  findSdkSessionStoreFilePath,
  importSdkSessionStoreEntries,
  type SdkTranscriptBinding,
} from '@ostral/shared/sessions/engine/sdk-session-store';
import {
  type BoundSession,
  clearRuntimeResumeBinding,
  localClaudeSdkForkBindingFromSession,
  type ManagedClaudeRuntimeBinding,
  setLocalClaudeSdkRuntimeBinding,
} from './runtime-binding';

export type SessionRuntimeForkResult =
  | { provider: 'local-claude-sdk'; binding: { sdkSessionId: string; sdkCwd?: string } }
  | { provider: 'managed-claude'; binding: ManagedClaudeRuntimeBinding };

interface CopyOptions {
  title?: string;
  /** Leaves out pictures and documents. */
  dropMedia?: boolean;
}

/** The rows of the copy keep their uuids. */
async function copyEngineSession(
  { sdkSessionId, sdkCwd }: SdkTranscriptBinding,
  upToMessageId: string,
  { title, dropMedia }: CopyOptions,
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
    binding: await copyEngineSession(binding, upToMessageId, { title }),
  };
}

export function bindForkedSessionRuntime(session: BoundSession, fork: SessionRuntimeForkResult): void {
  if (fork.provider === 'local-claude-sdk') setLocalClaudeSdkRuntimeBinding(session, fork.binding);
  else session.runtimeBinding = fork.binding;
}

/** An engine that was just stopped writes its last rows as it exits. */
const LAST_ROWS_WAIT_MS = 250;
const LAST_ROWS_READS = 8;

interface LastPrompt {
  /** Whether the engine has the prompt, so that it will be in its transcript. */
  isTaken: boolean;
  /** Absent when the application woke the agent. Its context is then the first that follows the `keptUuids`. */
  messageUuid?: string;
  keptUuids: ReadonlySet<unknown>;
}

function findPrompt(engineRows: readonly EngineRow[], { messageUuid, keptUuids }: LastPrompt): number {
  const rows = engineRows.map(asMessageRow);
  if (messageUuid) return rows.findIndex(({ uuid }) => uuid === messageUuid);
  const lastKept = rows.findLastIndex(({ uuid }) => keptUuids.has(uuid));
  // The engine's own hidden rows have no origin.
  return rows.findIndex(
    ({ isMeta, origin }, index) => index > lastKept && isMeta === true && isRecord(origin),
  );
}

async function readRowsUpToPrompt(binding: SdkTranscriptBinding, prompt: LastPrompt) {
  for (let readCount = 1; ; readCount += 1) {
    const rows = ((await importSdkSessionStoreEntries(binding)) ?? []).filter(isRecord);
    const end = findPrompt(rows, prompt);
    if (end >= 0 || !prompt.isTaken || readCount === LAST_ROWS_READS) return { rows, end };
    await sleep(LAST_ROWS_WAIT_MS);
  }
}

/**
 * Prepares an engine session that has never had its last prompt, and returns what binds a session to it. Gives nothing
 * without an engine session. One that was stopped may still be writing that prompt down.
 */
export async function rewindSessionRuntime(
  source: BoundSession,
  prompt: LastPrompt,
  options: CopyOptions,
): Promise<((session: BoundSession) => void) | undefined> {
  const binding = localClaudeSdkForkBindingFromSession(source);
  if (!binding) return undefined;
  const { rows, end } = await readRowsUpToPrompt(binding, prompt);
  // The context that came with a message stays, as nothing else knows it.
  const last = rows
    .slice(0, end < 0 ? undefined : end)
    .findLast(({ type }) => type === 'user' || type === 'assistant');
  if (typeof last?.uuid !== 'string') return (session) => void clearRuntimeResumeBinding(session);
  const copy = await copyEngineSession(binding, last.uuid, options);
  return (session) => setLocalClaudeSdkRuntimeBinding(session, copy);
}
