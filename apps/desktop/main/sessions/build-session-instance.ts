import type { Workspace } from '@ostral/core/config/stored-config';
import { resolveAdaptiveSessionContextWindowBeforeCompaction } from '@ostral/core/models/context-windows';
import { pick } from '@ostral/core/records/pick';
import { hydratePersistedPendingUserActionRequests } from '@ostral/core/sessions/pending-user-action-request';
import { CURRENT_SESSION_SCHEMA_VERSION } from '@ostral/core/sessions/session-binding';
import { pickSessionFields, SESSION_PERSISTENT_FIELDS } from '@ostral/core/sessions/session-fields';
import { starterOf } from '@ostral/core/sessions/session-starter';
import type { StoredSessionRecord } from '@ostral/shared/sessions/create-session';
import type { SessionMetadata } from '@ostral/shared/sessions/session-metadata';
import { normalizeSessionBinding } from '../session-runtime/launch/normalize-session-binding';
import { localClaudeSdkRuntimeBindingFromFields } from '../session-runtime/local/runtime-binding';
import type { SessionInstance, SessionRuntimeState } from './session-instance';

function createRuntimeDefaults(): SessionRuntimeState {
  return {
    agent: null,
    entries: [],
    sessionState: 'idle',
    streamingText: '',
    processingGeneration: 0,
    pendingInputs: [],
    pendingUserActionRequests: [],
    backgroundTasks: [],
    backgroundTaskIdsByToolUseId: new Map(),
    activeAuthAnchorToolUseIdsByServer: new Map(),
    backgroundShellCommands: new Map(),
  };
}

/** Gives a session that keeps compacting a larger window, and tells its agent when the window is not `previous`. */
export function adaptContextWindow(session: SessionInstance, previous?: number): void {
  const window = resolveAdaptiveSessionContextWindowBeforeCompaction({
    modelId: session.model,
    contextWindowBeforeCompaction: session.contextWindowBeforeCompaction,
    compactionCount: session.compactionCount,
  });
  session.contextWindowBeforeCompaction = window;
  if (window !== previous) session.agent?.setContextWindowBeforeCompaction(window);
}

export function buildSessionInstanceFromMetadata(
  workspace: Workspace,
  metadata: SessionMetadata,
  workspaceDefaultWorkingDirectory: string | undefined,
  connectionSlugs?: ReadonlySet<string>,
): SessionInstance {
  const session: SessionInstance = {
    ...createRuntimeDefaults(),
    ...pickSessionFields(metadata),
    ...pick(normalizeSessionBinding(metadata, connectionSlugs), [
      'connectionBinding',
      'sessionSchemaVersion',
    ]),
    id: metadata.id,
    name: metadata.name,
    // An earlier run of the application ended in the middle of the turn.
    lastMessageRole: metadata.turnOfRun ? 'error' : metadata.lastMessageRole,
    workspace,
    runtimeBinding: localClaudeSdkRuntimeBindingFromFields(metadata),
    lastMessageAt: metadata.lastMessageAt ?? metadata.lastUsedAt,
    compactionCount: metadata.compactionCount ?? 0,
    isFlagged: metadata.isFlagged ?? false,
    // A default is for chats that are made later. Only a record that names no folder at all follows it.
    workingDirectory:
      metadata.workingDirectory ?? (metadata.sdkCwd ? undefined : workspaceDefaultWorkingDirectory),
    pendingUserActionRequests: hydratePersistedPendingUserActionRequests(metadata.pendingUserActionRequests),
    messagesLoaded: false,
    pendingInputsRestored: false,
  };
  // Nobody noted when the agent was cut short. What it had written until then must not pass for the user's changes.
  if (metadata.turnOfRun && starterOf(session)) session.lastMessageAt = Date.now();
  adaptContextWindow(session);
  return session;
}

type NewSessionSettings = Pick<SessionInstance, 'connectionBinding' | 'effort' | 'systemPromptPreset'>;

/** The instance of a session that the store has just created. */
export function buildNewSessionInstance(
  workspace: Workspace,
  record: StoredSessionRecord,
  settings: NewSessionSettings,
): SessionInstance {
  const session: SessionInstance = {
    ...createRuntimeDefaults(),
    ...pickSessionFields(record),
    ...settings,
    id: record.id,
    name: record.name,
    workspace,
    runtimeBinding: localClaudeSdkRuntimeBindingFromFields(record),
    lastMessageAt: record.lastUsedAt,
    compactionCount: record.compactionCount,
    isFlagged: record.isFlagged ?? false,
    sessionSchemaVersion: CURRENT_SESSION_SCHEMA_VERSION,
    messagesLoaded: true,
    pendingInputsRestored: true,
  };
  adaptContextWindow(session);
  return session;
}

/** Re-applies what is on disk to a live session, leaving its agent, turn, queue and transcript alone. */
export function refreshSessionInstanceFromDiscovery(
  target: SessionInstance,
  discovered: SessionInstance,
): void {
  const { contextWindowBeforeCompaction: previousWindow, compactionCount } = target;
  Object.assign(
    target,
    pick(discovered, [
      ...SESSION_PERSISTENT_FIELDS,
      'name',
      'workspace',
      'runtimeBinding',
      'sessionSchemaVersion',
    ]),
  );
  target.compactionCount = Math.max(compactionCount, discovered.compactionCount);
  target.activeAuthAnchorToolUseIdsByServer = new Map();
  adaptContextWindow(target, previousWindow);
}
