import { appendFileSync, existsSync, mkdirSync, readFileSync } from 'node:fs';
import type { AutomationRun } from '@ostral/core/automations/automation';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { atomicWriteFileSync } from '../files/atomic-write';
import { mainLog } from '../logging/logger';
import { getWorkspaceAutomationRunsPath } from '../workspaces/workspace-paths';

/** For each automation. */
export const AUTOMATION_RUN_HISTORY_LIMIT = 500;

const toLine = (run: AutomationRun) => `${JSON.stringify(run)}\n`;

export function appendAutomationRun(workspaceRoot: string, run: AutomationRun): void {
  mkdirSync(workspaceRoot, { recursive: true });
  appendFileSync(getWorkspaceAutomationRunsPath(workspaceRoot), toLine(run));
}

function parseLine(line: string): AutomationRun[] {
  try {
    const run: AutomationRun | null = JSON.parse(line);
    if (run?.id) return [run];
  } catch {
    // Reported below, like a line that is JSON but no record.
  }
  mainLog.warn('[automations] Skipping malformed run record:', line.slice(0, 80));
  return [];
}

function loadAutomationRunRecords(workspaceRoot: string): AutomationRun[] {
  const path = getWorkspaceAutomationRunsPath(workspaceRoot);
  const lines = existsSync(path) ? readFileSync(path, 'utf8').split('\n') : [];
  return lines
    .map((line) => line.trim())
    .filter(Boolean)
    .flatMap(parseLine);
}

/** An error belongs to the record that names it: a retry may have brought the result since. */
function mergeAutomationRun(earlier: AutomationRun, later: AutomationRun): AutomationRun {
  const startedAt = Math.min(earlier.startedAt, later.startedAt);
  return { ...earlier, error: undefined, ...withoutUndefined(later), startedAt };
}

/** One record for each run, the newest first. Without an id, those of all automations. */
export function loadAutomationRuns(
  workspaceRoot: string,
  automationId?: string,
  limit = AUTOMATION_RUN_HISTORY_LIMIT,
): AutomationRun[] {
  const runs = new Map<string, AutomationRun>();
  for (const record of loadAutomationRunRecords(workspaceRoot)) {
    if (automationId !== undefined && record.automationId !== automationId) continue;
    const earlier = runs.get(record.id);
    runs.set(record.id, earlier ? mergeAutomationRun(earlier, record) : record);
  }
  return [...runs.values()].sort((a, b) => b.startedAt - a.startedAt).slice(0, limit);
}

function endedByQuit(run: AutomationRun): AutomationRun {
  if (run.status !== 'started' && !run.isUnderWay) return run;
  return {
    ...run,
    status: 'failed',
    isUnderWay: false,
    error: 'Ostral was closed before the agent had finished.',
  };
}

/**
 * Rewrites the history with one line for each of the newest runs of every automation. Call it before any is started:
 * those that are under way there ended with the application.
 */
export function compactAutomationRuns(workspaceRoot: string, limit = AUTOMATION_RUN_HISTORY_LIMIT): void {
  const byAutomation = Map.groupBy(
    loadAutomationRuns(workspaceRoot, undefined, Infinity),
    (run) => run.automationId,
  );
  const kept = [...byAutomation.values()]
    .flatMap((runs) => runs.slice(0, limit))
    .sort((a, b) => a.startedAt - b.startedAt)
    .map(endedByQuit);
  atomicWriteFileSync(getWorkspaceAutomationRunsPath(workspaceRoot), kept.map(toLine).join(''), {
    createParents: true,
  });
}
