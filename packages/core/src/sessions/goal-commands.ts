import type { GoalStatus } from '../agent/agent-event';
import { pickDefined } from '../records/pick';
import type { SessionEntry } from '../transcript/session-entry';

/** The arguments of "/goal" that end a goal rather than set one. */
export const GOAL_TERMINAL_ARGS: readonly string[] = ['clear', 'cancel', 'end'];

export function isGoalTerminalArg(word: string): boolean {
  return GOAL_TERMINAL_ARGS.includes(word.toLowerCase());
}

interface GoalReport extends GoalStatus {
  uuid: string;
  sessionId: string;
}

/** The transcript row of a goal report; none for a report with nothing to tell. */
export function buildGoalStatusEntry(report: GoalReport): SessionEntry | undefined {
  const row = {
    type: 'system',
    subtype: 'goal_status',
    uuid: report.uuid,
    session_id: report.sessionId,
    condition: report.condition,
    ...(report.timestamp ? { timestamp: report.timestamp } : {}),
  } as const;
  if (report.sentinel) return { ...row, goalKind: 'set' };
  if (report.met) {
    const totals = pickDefined(report, ['iterations', 'durationMs', 'tokens']);
    return { ...row, goalKind: 'complete', reason: report.reason ?? '', ...totals };
  }
  return report.reason ? { ...row, goalKind: 'check', reason: report.reason } : undefined;
}
