/*
 * Builds what is uploaded when a session is shared. It reads the stored transcript, replaces the
 * files that the agent saw with short labels, adds the rows that tables take from files, and joins
 * the result with selected metadata. Where the stored metadata lacks a time or the token usage,
 * the live session fills in.
 */
import { pickDefined } from '@ostral/core/records/pick';
import { SHARED_SESSION_FIELDS } from '@ostral/core/sessions/session-fields';
import type { ContentBlock } from '@ostral/core/transcript/content-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { isUserMessage } from '@ostral/core/transcript/turns';
import { localClaudeSdkRuntimeBindingFromSession } from '../../session-runtime/local/runtime-binding';
import { readStoredTranscript } from '../read-stored-transcript';
import type { SessionInstance } from '../session-instance';
import type { SessionPersistenceService } from '../store/session-persistence-service';
import { withTableRows } from '../table-rows';

const withoutPictures = (blocks: ContentBlock[]): ContentBlock[] =>
  blocks.map((block) => {
    if (block.type === 'image' || block.type === 'document') return { type: 'text', text: `[${block.type}]` };
    // Tool results can nest blocks, hence the recursion: a result with a photo and a caption
    // becomes the text `[image]` and the caption. String content stays as it is.
    return block.type === 'tool_result' && Array.isArray(block.content)
      ? { ...block, content: withoutPictures(block.content) }
      : block;
  });

/** The pictures and documents that the agent looked at are no part of what was said, and too much for a share. */
function withoutSeenFiles(entry: SessionEntry): SessionEntry {
  // The explicit `boolean` keeps TypeScript from narrowing `entry` through this result, so only
  // the type test below narrows it.
  const isOwn: boolean = isUserMessage(entry);
  if (entry.type !== 'user' || isOwn) return entry;
  return { ...entry, message: { ...entry.message, content: withoutPictures(blocksOf(entry)) } };
}

/** Null for a session that has no stored conversation yet. */
export async function buildSharePayload(store: SessionPersistenceService, session: SessionInstance) {
  const { entries, metadata, runtimeBinding } = await readStoredTranscript(store, session);
  // The stored binding goes first; the live session's is asked only when that gives no id.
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
    entries: await Promise.all(entries.map((entry) => withTableRows(withoutSeenFiles(entry), session))),
    tokenUsage: metadata.tokenUsage ?? session.tokenUsage,
  };
}
