import { pickDefined } from '@ostral/core/records/pick';
import { SHARED_SESSION_FIELDS } from '@ostral/core/sessions/session-fields';
import { localClaudeSdkRuntimeBindingFromSession } from '../../session-runtime/local/runtime-binding';
import { readStoredTranscript } from '../read-stored-transcript';
import type { SessionInstance } from '../session-instance';
import type { SessionPersistenceService } from '../store/session-persistence-service';

/** Null for a session that has no stored conversation yet. */
export async function buildSharePayload(store: SessionPersistenceService, session: SessionInstance) {
  const { entries, metadata, runtimeBinding } = await readStoredTranscript(store, session);
  const loadedId = runtimeBinding?.provider === 'local-claude-sdk' ? runtimeBinding.sdkSessionId : undefined;
  const sdkSessionId = loadedId ?? localClaudeSdkRuntimeBindingFromSession(session).sdkSessionId;
  if (!metadata || !sdkSessionId || entries.length === 0) return null;
  return {
    ...pickDefined(metadata, SHARED_SESSION_FIELDS),
    id: session.id,
    workspaceRootPath: session.workspace.rootPath,
    name: metadata.name,
    createdAt: metadata.createdAt ?? session.createdAt ?? Date.now(),
    lastUsedAt: metadata.lastMessageAt ?? metadata.lastUsedAt ?? session.lastMessageAt,
    sdkSessionId,
    entries,
    tokenUsage: metadata.tokenUsage ?? session.tokenUsage,
  };
}
