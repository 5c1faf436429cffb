/*
 * Ties a session of the application to the engine session that continues it, and answers questions
 * about that tie: ids, trace attributes, the folder and the transcript's path. `provider` tells
 * the two kinds of binding apart. Local code reads through
 * `localClaudeSdkRuntimeBindingFromSession` and writes through `setLocalClaudeSdkRuntimeBinding`,
 * so a managed session looks to it like one that has no engine session yet. Changes are made in
 * memory only; callers store them.
 */
import { pickDefined } from '@ostral/core/records/pick';
import {
  findSdkSessionStoreFilePath,
  findSdkSessionStoreFilesForCwd,
  type SdkTranscriptBinding,
} from '@ostral/shared/sessions/engine/sdk-session-store';

/**
 * Each field can be there without the other: a folder alone before the engine has begun, an id
 * alone when the folder is not known.
 */
export interface LocalClaudeSdkBindingFields {
  sdkSessionId?: string;
  /** The engine keeps transcripts per working folder, so this never moves once there is a session id. */
  sdkCwd?: string;
}

export interface LocalClaudeSdkRuntimeBinding extends LocalClaudeSdkBindingFields {
  provider: 'local-claude-sdk';
}

export interface ManagedClaudeRuntimeBinding {
  provider: 'managed-claude';
  sessionId?: string;
  agentId?: string;
  environmentId?: string;
}

/** Which session of the agent engine continues a session of the application. */
export type SessionRuntimeBinding = LocalClaudeSdkRuntimeBinding | ManagedClaudeRuntimeBinding;

export interface BoundSession {
  id: string;
  runtimeBinding: SessionRuntimeBinding;
}

/**
 * The folder can be read only after checking that the answer is yes.
 */
type RetargetDecision = { retargetRuntimeCwd: false } | { retargetRuntimeCwd: true; runtimeCwd: string };

export function localClaudeSdkRuntimeBindingFromFields({
  sdkSessionId,
  sdkCwd,
}: LocalClaudeSdkBindingFields): LocalClaudeSdkRuntimeBinding {
  // Empty strings are dropped like missing values: an id of '' with the folder '/a' gives a
  // binding with the folder alone.
  return {
    provider: 'local-claude-sdk',
    ...(sdkSessionId ? { sdkSessionId } : {}),
    ...(sdkCwd ? { sdkCwd } : {}),
  };
}

export function setLocalClaudeSdkRuntimeBinding(
  session: BoundSession,
  fields: LocalClaudeSdkBindingFields,
): void {
  // Replaces the whole binding. A field that is not passed is lost, so callers that change one
  // spread the old binding first.
  session.runtimeBinding = localClaudeSdkRuntimeBindingFromFields(fields);
}

/** An empty local binding for a session that runs elsewhere. */
export function localClaudeSdkRuntimeBindingFromSession({
  runtimeBinding,
}: BoundSession): LocalClaudeSdkRuntimeBinding {
  // A local binding is returned itself, not as a copy, so changing the result would change the
  // session.
  return runtimeBinding.provider === 'local-claude-sdk' ? runtimeBinding : { provider: 'local-claude-sdk' };
}

export function localClaudeSdkSidecarBindingFields(session: BoundSession): LocalClaudeSdkBindingFields {
  return pickDefined(localClaudeSdkRuntimeBindingFromSession(session), ['sdkSessionId', 'sdkCwd']);
}

function runtimeSessionId(binding: SessionRuntimeBinding): string | undefined {
  return binding.provider === 'local-claude-sdk' ? binding.sdkSessionId : binding.sessionId;
}

export function runtimeTranscriptEntryId(binding: SessionRuntimeBinding, fallbackId: string): string {
  // Before the engine has given an id, the application's own stands in for it.
  return runtimeSessionId(binding) ?? fallbackId;
}

/** The `session_id` of the transcript entries that the application makes itself. */
export function runtimeSessionEntryId(session: BoundSession): string {
  return runtimeTranscriptEntryId(session.runtimeBinding, session.id);
}

export function matchesRuntimeSessionId(session: BoundSession, id: string): boolean {
  // No fallback here: without an engine id nothing matches, not even the session's own `id`.
  return runtimeSessionId(session.runtimeBinding) === id;
}

export function localClaudeSdkTraceAttributes(session: BoundSession): Record<string, string> {
  const { sdkSessionId } = localClaudeSdkRuntimeBindingFromSession(session);
  // A missing id leaves the attribute out, rather than recording it as empty.
  return sdkSessionId ? { 'sdk.session_id': sdkSessionId } : {};
}

export function runtimeTraceAttributes(session: BoundSession): Record<string, string> {
  const binding = session.runtimeBinding;
  if (binding.provider === 'local-claude-sdk') return localClaudeSdkTraceAttributes(session);
  return {
    ...(binding.sessionId ? { 'managed_claude.session_id': binding.sessionId } : {}),
    ...(binding.environmentId ? { 'managed_claude.environment_id': binding.environmentId } : {}),
    ...(binding.agentId ? { 'managed_claude.agent_id': binding.agentId } : {}),
  };
}

/** Until the engine has written a transcript, its working folder just follows the user's choice. Later the next launch moves both. */
export function retargetRuntimeBindingForWorkingDirectory(
  session: BoundSession,
  directory: string,
): RetargetDecision {
  const binding = session.runtimeBinding;
  if (binding.provider !== 'local-claude-sdk' || binding.sdkSessionId) return { retargetRuntimeCwd: false };
  // There is no session id at this point, so a binding of the folder alone loses nothing.
  setLocalClaudeSdkRuntimeBinding(session, { sdkCwd: directory });
  return { retargetRuntimeCwd: true, runtimeCwd: directory };
}

/** Null while the session has no transcript to fork. */
export function localClaudeSdkForkBindingFromSession(
  session: BoundSession,
): (LocalClaudeSdkRuntimeBinding & SdkTranscriptBinding) | null {
  const binding = localClaudeSdkRuntimeBindingFromSession(session);
  // The id is named again because the spread alone would leave it optional to the type checker.
  return binding.sdkSessionId ? { ...binding, sdkSessionId: binding.sdkSessionId } : null;
}

export async function resolveLocalClaudeSdkTranscriptPath(session: BoundSession): Promise<string | null> {
  const { sdkSessionId, sdkCwd } = localClaudeSdkRuntimeBindingFromSession(session);
  if (!sdkSessionId) return null;
  // Looks first among the transcripts of the recorded folder. If that is unknown, or the
  // transcript is filed under another, the search by id alone decides, and its result may be null.
  const files = sdkCwd ? await findSdkSessionStoreFilesForCwd(sdkCwd) : [];
  const file = files.find((candidate) => candidate.sdkSessionId === sdkSessionId);
  return file?.transcriptPath ?? findSdkSessionStoreFilePath(sdkSessionId);
}
