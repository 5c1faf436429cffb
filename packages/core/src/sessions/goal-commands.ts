import type { GoalStatus } from '../agent/agent-event';
import { pickDefined } from '../records/pick';
import { isSystemSubtypeEntry } from '../transcript/entry-predicates';
import type { SessionEntry } from '../transcript/session-entry';
import { isUserMessage } from '../transcript/turns';
import { visibleSessionEntryText } from './session-preview';

/** The arguments of "/goal" that end a goal rather than set one. */
const GOAL_TERMINAL_ARGS = ['clear', 'cancel', 'end'];

type GoalCommand = { kind: 'none' } | { kind: 'terminal'; arg: string } | { kind: 'set'; condition: string };

export function parseGoalCommand(text: string): GoalCommand {
  const [, condition, firstWord = ''] = /^\/goal\s+((\S+).*)$/is.exec(text.trim()) ?? [];
  if (!condition) return { kind: 'none' };
  const arg = firstWord.toLowerCase();
  return GOAL_TERMINAL_ARGS.includes(arg) ? { kind: 'terminal', arg } : { kind: 'set', condition };
}

/** Whether the agent is still to work towards a goal, which can send it on after its closing words. */
export function hasOpenGoal(entries: readonly SessionEntry[]): boolean {
  for (const entry of entries.toReversed()) {
    if (isSystemSubtypeEntry(entry, 'goal_status')) return entry.goalKind !== 'complete';
    const command = isUserMessage(entry) && parseGoalCommand(visibleSessionEntryText(entry));
    if (command && command.kind !== 'none') return command.kind === 'set';
  }
  return false;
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
