/*
 * Keeps one sweep summary for each workspace in a JSON file in the config directory. `update`
 * tidies what a sweep reports, replaces that workspace's record as a whole and rewrites the file;
 * `get` reads the file again on each call, so no state is held in memory that could go stale.
 */
import { join } from 'node:path';
import { lenient } from '@ostral/core/json/lenient';
import type { TaskSweepSummary } from '@ostral/core/tasks/sweep-summary';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { atomicWriteJsonSync } from '@ostral/shared/files/atomic-write';
import { readJsonFileSync } from '@ostral/shared/files/read-json';
import { z } from 'zod';

const MAX_SCANNED_APPS = 20;
const MAX_APP_NAME_CHARS = 80;

interface SweepReport extends Pick<TaskSweepSummary, 'workspaceId' | 'summary'> {
  heartbeatSessionId?: string;
  counts?: Partial<TaskSweepSummary['counts']>;
  scannedApps?: readonly string[];
}

/**
 * All four counts are required here, which `update` ensures by filling the missing ones with 0.
 */
const sweepSummary = z.object({
  workspaceId: z.string(),
  heartbeatSessionId: z.string().nullable(),
  summary: z.string(),
  counts: z.object({
    created: z.number(),
    updated: z.number(),
    completed: z.number(),
    dismissed: z.number(),
  }),
  scannedApps: z.array(z.string()),
  updatedAt: z.string(),
});
/**
 * `lenient` wraps the single record rather than the whole map, which is why `read` types its
 * values as possibly undefined and `get` falls back to null.
 */
const summariesFile = z.object({ summaries: z.record(z.string(), lenient(sweepSummary)) });

/**
 * Missing, NaN, infinite and negative counts become 0, and fractions are rounded down: 2.7 gives
 * 2, -1 gives 0.
 */
const wholeCount = (count = 0) => (Number.isFinite(count) ? Math.max(0, Math.floor(count)) : 0);

function normalizeScannedApps(names: readonly string[] = []): string[] {
  // Trimming comes before the set, so that " Mail" and "Mail" count as one app and blank names
  // take up none of the twenty places.
  return [...new Set(names.map((name) => name.trim()).filter(Boolean))]
    .slice(0, MAX_SCANNED_APPS)
    .map((name) => name.slice(0, MAX_APP_NAME_CHARS));
}

/** The latest sweep briefing of each workspace. An unreadable file counts as empty: the next sweep writes anew. */
export class TaskSweepSummaryStore {
  constructor(private readonly filePath = join(getConfigDir(), 'task-sweep-summaries.json')) {}

  get(workspaceId: string): TaskSweepSummary | null {
    return this.read()[workspaceId] ?? null;
  }

  update({
    workspaceId,
    heartbeatSessionId,
    summary,
    counts = {},
    scannedApps,
  }: SweepReport): TaskSweepSummary {
    const record: TaskSweepSummary = {
      workspaceId,
      heartbeatSessionId: heartbeatSessionId ?? null,
      summary: summary.trim(),
      counts: {
        created: wholeCount(counts.created),
        updated: wholeCount(counts.updated),
        completed: wholeCount(counts.completed),
        dismissed: wholeCount(counts.dismissed),
      },
      scannedApps: normalizeScannedApps(scannedApps),
      updatedAt: new Date().toISOString(),
    };
    // The other workspaces' records are read back first, since the write replaces the whole file.
    // Both steps are synchronous, so no other update in this process can come between them.
    const summaries = { ...this.read(), [workspaceId]: record };
    atomicWriteJsonSync(this.filePath, { version: 1, summaries }, { mode: 0o600, createParents: true });
    return record;
  }

  private read(): Record<string, TaskSweepSummary | undefined> {
    try {
      // A missing file, broken JSON and a wrong outer shape all end in the empty map.
      return summariesFile.parse(readJsonFileSync(this.filePath)).summaries;
    } catch {
      return {};
    }
  }
}
