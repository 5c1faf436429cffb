/*
 * Turns a legacy JSONL session into the sidecar file that takes over its metadata. The exported
 * migration looks at the disk to decide whether there is anything to do, then reads the header
 * line, builds the sidecar from it and adds interruption notices found in the message lines. It
 * writes the sidecar first and the journal line last. The presence of a sidecar is what marks a
 * session as migrated, so a run that fails before that write starts over at the next call. Callers
 * get a status for each outcome instead of having to catch errors.
 */
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { toError } from '@ostral/core/errors/error-message';
import { pickDefined } from '@ostral/core/records/pick';
import { formatAttachmentContext } from '@ostral/core/sessions/attachment-context';
import { atomicWriteJsonSync } from '../../files/atomic-write';
import { debug } from '../../logging/debug';
import {
  getLegacySessionFilePath,
  LEGACY_SESSION_JSONL_FILENAME,
  OSTRAL_SIDECAR_FILENAME,
} from '../session-paths';
import { type OstralSidecar, readSidecarInFolder } from '../sidecar';
import type { StoredPendingInput } from '../stored-pending-input';
import type { OstralTranscriptInsertion } from '../transcript/insertions';
import { buildSidecar } from './legacy-fields';
import { legacyNoticeRow } from './message-rows';
import { appendSessionMigrationJournal } from './migration-journal';
import {
  type LegacyPendingInput,
  type LegacySessionMessage,
  readSessionHeader,
  readSessionMessages,
} from './session-jsonl';

export type SessionJsonlMigrationResult =
  | {
      status: 'already_migrated' | 'no_v1_file' | 'missing_sdk_binding' | 'metadata_migrated';
      sessionId: string;
    }
  | { status: 'failed'; sessionId: string; cause: Error };

const JOURNAL_FIELDS = {
  kind: 'legacy_jsonl_metadata_to_ostral_sidecar',
  source: LEGACY_SESSION_JSONL_FILENAME,
  target: OSTRAL_SIDECAR_FILENAME,
} as const;

/**
 * The two statuses that mean a sidecar is in place. `no_v1_file` and `missing_sdk_binding` are no
 * errors either, but neither of them writes one.
 */
export function isSuccessfulLegacyMigration({ status }: SessionJsonlMigrationResult): boolean {
  return status === 'metadata_migrated' || status === 'already_migrated';
}

/** A short-lived layout between the legacy transcript and today's sidecar; it counts as not migrated. */
function hasInterimSidecarShape(sessionDir: string): boolean {
  const sidecar = readSidecarInFolder(sessionDir);
  // When nothing comes back although the file exists, the answer is no, and the caller reports the
  // session as already migrated instead of writing over that file.
  if (!sidecar) return false;
  return (
    ('userMessageOverlays' in sidecar && Array.isArray(sidecar.userMessageOverlays)) ||
    'userMessageMetadataByUuid' in sidecar
  );
}

/**
 * The legacy queue entries carry no id, so each gets a new one. The text and its attachments
 * become separate text blocks in that order, and empty ones are dropped: "hi" with one attachment
 * gives two blocks. A missing queue becomes an empty list.
 */
function migratePendingInputs(inputs: LegacyPendingInput[] | undefined): StoredPendingInput[] {
  return (inputs ?? []).map((input) => ({
    id: randomUUID(),
    content: [input.content, ...(input.storedAttachments ?? []).map(formatAttachmentContext)].flatMap(
      (text) => (text ? { type: 'text', text } : []),
    ),
    priority: input.priority ?? 'next',
    queuedAt: input.queuedAt ?? Date.now(),
    ...pickDefined(input, ['options']),
  }));
}

/**
 * Prefers the closest id at or before the position and looks ahead only if there is none. With ids
 * at indexes 1 and 4, position 3 gives the one at 1, and so does position 0. Undefined means that
 * no message has an id.
 */
function findNearestLegacyToolUseId(messages: LegacySessionMessage[], position: number): string | undefined {
  const hasToolUseId = (message: LegacySessionMessage) => Boolean(message.toolUseId);
  const earlier = messages.slice(0, position + 1).findLast(hasToolUseId);
  return (earlier ?? messages.slice(position).find(hasToolUseId))?.toolUseId;
}

/** Tool-use ids are all that a legacy transcript shares with the engine's, so the notices anchor on them. */
function buildLegacyOstralTranscriptInsertions(
  messages: LegacySessionMessage[],
  sessionId: string,
): OstralTranscriptInsertion[] | undefined {
  const insertions = messages.flatMap((message, position): OstralTranscriptInsertion[] => {
    // The text must match exactly. An interruption in a transcript without tool use ids has
    // nothing to anchor on and is dropped.
    if (message.type !== 'info' || message.content !== 'Response interrupted') return [];
    const toolUseId = findNearestLegacyToolUseId(messages, position);
    if (!toolUseId) return [];
    return [{ anchor: { toolUseId, placement: 'after' }, entry: legacyNoticeRow(message, sessionId) }];
  });
  // Undefined rather than an empty list, so that the key is left out of the JSON.
  return insertions.length > 0 ? insertions : undefined;
}

function migrateLegacyMetadataFile(
  workspaceRootPath: string,
  sessionId: string,
  sessionDir: string,
  sourcePath: string,
): SessionJsonlMigrationResult {
  const header = readSessionHeader(sourcePath);
  // The reader answers null for a bad header. Throwing here lets the caller's catch turn that into
  // a `failed` result.
  if (!header) throw new Error(`unreadable v1 header at ${sourcePath}`);
  const { sdkSessionId } = header;
  if (!sdkSessionId) {
    appendSessionMigrationJournal(workspaceRootPath, sessionId, {
      ...JOURNAL_FIELDS,
      status: 'missing_sdk_binding',
    });
    return { status: 'missing_sdk_binding', sessionId };
  }
  // The id in the header wins over the one passed in. `name` and `pendingInputs` are not among the
  // carried keys, because the first changes its name here and the second its shape.
  const sidecar: OstralSidecar = {
    ...buildSidecar(header.id ?? sessionId, header),
    customTitle: header.name,
    pendingInputs: migratePendingInputs(header.pendingInputs),
    ostralTranscriptInsertions: buildLegacyOstralTranscriptInsertions(
      readSessionMessages(sourcePath),
      sessionId,
    ),
  };
  // Written before the journal line, so that "migrated" is never recorded for a sidecar that could
  // not be saved.
  atomicWriteJsonSync(join(sessionDir, OSTRAL_SIDECAR_FILENAME), sidecar);
  appendSessionMigrationJournal(workspaceRootPath, sessionId, {
    ...JOURNAL_FIELDS,
    status: 'migrated',
    sdkSessionId,
  });
  return { status: 'metadata_migrated', sessionId };
}

/** Builds the sidecar from the header of "session.jsonl", once. The old file stays. Never throws. */
export function migrateLegacySessionJsonl(
  workspaceRootPath: string,
  sessionId: string,
  options: { sessionDir?: string } = {},
): SessionJsonlMigrationResult {
  try {
    const sourcePath = getLegacySessionFilePath(workspaceRootPath, sessionId);
    const sessionDir = options.sessionDir ?? dirname(sourcePath);
    // An interim sidecar does not stop the migration: it is replaced if the old file is still
    // there, and otherwise stays as it is under `no_v1_file`.
    if (existsSync(join(sessionDir, OSTRAL_SIDECAR_FILENAME)) && !hasInterimSidecarShape(sessionDir)) {
      return { status: 'already_migrated', sessionId };
    }
    if (!existsSync(sourcePath)) return { status: 'no_v1_file', sessionId };
    return migrateLegacyMetadataFile(workspaceRootPath, sessionId, sessionDir, sourcePath);
  } catch (error) {
    const cause = toError(error);
    debug('[etl] migration failed', { sessionId, cause: cause.message });
    return { status: 'failed', sessionId, cause };
  }
}
