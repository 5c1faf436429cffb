/*
 * Writes a session to disk from a fixture, and removes it again. A write clears the session's
 * folder, then puts down a JSON-lines file, a sidecar if one is due, and an SDK transcript if rows
 * were given. `fixtureSchema` is for callers that receive a fixture from outside; the write itself
 * parses only the header.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { SessionFixture } from '@ostral/contract/rpc/test-control';
import { lenient } from '@ostral/core/json/lenient';
import { atomicWriteJsonSync } from '@ostral/shared/files/atomic-write';
import { sdkProjectDirFromCwd } from '@ostral/shared/sessions/engine/sdk-session-store';
import {
  ensureSessionDir,
  getLegacySessionFilePath,
  getSessionPath,
  ostralSidecarPath,
} from '@ostral/shared/sessions/session-paths';
import { localSdkTranscriptState, OSTRAL_SIDECAR_VERSION } from '@ostral/shared/sessions/sidecar';
import { z } from 'zod';

const record = z.record(z.string(), z.unknown());

export const fixtureSchema = z.object({
  sessionId: z.string().min(1),
  header: record,
  messages: z.array(z.unknown()),
  sdkTranscriptRows: z.array(record).optional(),
  entryExtensionsByUuid: record.optional(),
  ostralTranscriptInsertions: z.array(z.unknown()).optional(),
}) satisfies z.ZodType<SessionFixture>;

/** A header's field of the wrong type is left out of the sidecar. */
const headerFields = z.object({
  sdkSessionId: lenient(z.string()),
  sdkCwd: lenient(z.string()),
  createdAt: lenient(z.number()),
  lastUsedAt: lenient(z.number()),
  lastMessageAt: lenient(z.number()),
  name: lenient(z.string()),
  preview: lenient(z.string()),
  messageCount: lenient(z.number()),
  lastMessageRole: lenient(z.enum(['user', 'assistant', 'plan', 'tool', 'error'])),
  connectionBinding: z.unknown().optional(),
});

const toJsonLines = (rows: unknown[]) => rows.map((row) => `${JSON.stringify(row)}\n`).join('');

/** `getSessionPath` refuses "." and "..", which would name the sessions folder or the whole workspace. */
export function removeSessionFixture(workspaceRootPath: string, sessionId: string): void {
  rmSync(getSessionPath(workspaceRootPath, sessionId), { recursive: true, force: true });
}

/** Replaces the session's folder, and answers its path. */
export function writeSessionFixture(workspaceRootPath: string, fixture: SessionFixture): string {
  const { sessionId, header, messages, sdkTranscriptRows, entryExtensionsByUuid } = fixture;
  // The sidecar holds the name as `customTitle`, so it is split off here to keep it from being
  // spread in as `name` too.
  const { name, ...fields } = headerFields.parse(header);
  const hasEngineSession = fields.sdkSessionId !== undefined;

  // Comes before any write. A refused id throws here with nothing written, and an older sidecar
  // cannot outlive a new fixture that needs none.
  removeSessionFixture(workspaceRootPath, sessionId);
  const sessionPath = ensureSessionDir(workspaceRootPath, sessionId);
  // The header goes in as given, on the first line, including fields that the sidecar leaves out.
  writeFileSync(getLegacySessionFilePath(workspaceRootPath, sessionId), toJsonLines([header, ...messages]));
  // An empty `entryExtensionsByUuid` object is enough to get a sidecar, even with no SDK session.
  if (hasEngineSession || entryExtensionsByUuid) {
    atomicWriteJsonSync(ostralSidecarPath(workspaceRootPath, sessionId), {
      sidecarVersion: OSTRAL_SIDECAR_VERSION,
      sessionId,
      ...fields,
      customTitle: name,
      messageCount: fields.messageCount ?? messages.length,
      pendingInputs: [],
      transcriptState: hasEngineSession ? localSdkTranscriptState() : undefined,
      entryExtensionsByUuid,
      ostralTranscriptInsertions: fixture.ostralTranscriptInsertions,
    });
  }
  // An empty list counts as no rows and needs no SDK session id. When the throw below happens, the
  // folder and any sidecar are already written and stay there.
  if (sdkTranscriptRows?.length) {
    if (fields.sdkSessionId === undefined)
      throw new Error(`Fixture ${sessionId} includes SDK transcript rows without header.sdkSessionId`);
    // Without a usable `sdkCwd`, the project directory is derived from the session's own folder.
    const projectDir = sdkProjectDirFromCwd(fields.sdkCwd ?? sessionPath);
    mkdirSync(projectDir, { recursive: true });
    // Only the last segment of the id names the file, so `a/b` becomes `b.jsonl` directly in the
    // project directory.
    const transcriptPath = join(projectDir, `${basename(fields.sdkSessionId)}.jsonl`);
    writeFileSync(transcriptPath, toJsonLines(sdkTranscriptRows), { mode: 0o600 });
  }
  return sessionPath;
}
