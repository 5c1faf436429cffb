/*
 * Keeps the progress of an unfinished bug report in one JSON file inside the session's folder. The
 * submission looks for it first, creates it once the backend has issued a report ID, rewrites it
 * as the artifacts are dealt with, and deletes it when the report is finalized or lost.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { atomicWriteJsonSync } from '@ostral/shared/files/atomic-write';
import { readJsonFileSync } from '@ostral/shared/files/read-json';
import { z } from 'zod';
import { bugReportMetadata } from './report-metadata';

export const BUG_REPORT_PENDING_FILENAME = '.bug-report-pending.json';

const artifactName = z.enum(['sessionArchive', 'sdkTranscript']);
const pendingUpload = z.object({
  version: z.literal(1),
  reportId: z.string().min(1),
  sessionId: z.string().min(1),
  description: z.string().min(1),
  metadata: bugReportMetadata,
  uploadUrls: z.record(artifactName, z.string()),
  artifacts: z.record(artifactName, z.enum(['missing', 'uploaded', 'failed'])),
  createdAt: z.string(),
  updatedAt: z.string(),
});

export type BugReportArtifact = z.output<typeof artifactName>;

/** How far a report has come, so that submitting it again repeats nothing. */
export type PendingBugReportUpload = z.output<typeof pendingUpload>;

/**
 * A missing, unreadable or malformed file counts as no pending report, and so does one with
 * another version number; the caller then starts afresh.
 */
export function readPendingBugReportUpload(
  sessionDir: string,
  sessionId: string,
  description: string,
): PendingBugReportUpload | undefined {
  try {
    const pending = pendingUpload.parse(readJsonFileSync(join(sessionDir, BUG_REPORT_PENDING_FILENAME)));
    // The description must match exactly: once "It broke" is edited to "It broke again", the text
    // is sent as a new report.
    return pending.sessionId === sessionId && pending.description === description ? pending : undefined;
  } catch {
    return undefined;
  }
}

export function createPendingBugReportUpload(
  report: Pick<PendingBugReportUpload, 'reportId' | 'sessionId' | 'description' | 'metadata' | 'uploadUrls'>,
  now = new Date(),
): PendingBugReportUpload {
  return {
    version: 1,
    ...report,
    artifacts: { sessionArchive: 'missing', sdkTranscript: 'missing' },
    createdAt: now.toISOString(),
    updatedAt: now.toISOString(),
  };
}

export function writePendingBugReportUpload(sessionDir: string, pending: PendingBugReportUpload): void {
  // updatedAt is refreshed only in the file; the object passed in keeps its old value.
  atomicWriteJsonSync(join(sessionDir, BUG_REPORT_PENDING_FILENAME), {
    ...pending,
    updatedAt: new Date().toISOString(),
  });
}

export function deletePendingBugReportUpload(sessionDir: string): void {
  // With force, deleting a file that is not there succeeds.
  rmSync(join(sessionDir, BUG_REPORT_PENDING_FILENAME), { force: true });
}
