import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { textOf } from '@ostral/core/files/decode-text';
import { pickDefined } from '@ostral/core/records/pick';
import { SHARED_SESSION_FIELDS } from '@ostral/core/sessions/session-fields';
import { isSessionFileRef } from '@ostral/core/transcript/session-file-ref';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { findReadableFile } from '../../attachments/own-file';
import { localClaudeSdkRuntimeBindingFromSession } from '../../session-runtime/local/runtime-binding';
import { readStoredTranscript } from '../read-stored-transcript';
import type { SessionInstance } from '../session-instance';
import type { SessionPersistenceService } from '../store/session-persistence-service';
import { withTableRows } from './table-rows';

/** Finds a file where the chat does: relative paths start where the agent works, and references in the session's folder. */
async function readShownFile({ id, workspace, workingDirectory }: SessionInstance, path: string) {
  const kept = expandPath(path, getSessionPath(workspace.rootPath, id));
  const isKept = !workingDirectory || (isSessionFileRef(path) && existsSync(kept));
  const place = isKept ? kept : expandPath(path, workingDirectory);
  return textOf(await readFile(await findReadableFile(place)));
}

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
    entries: await Promise.all(
      entries.map((entry) => withTableRows(entry, (path) => readShownFile(session, path))),
    ),
    tokenUsage: metadata.tokenUsage ?? session.tokenUsage,
  };
}
