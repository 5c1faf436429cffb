/*
 * Derives a session's goal from its transcript, as the latest open status entry and a timeline of
 * the entries that share its condition. The fold takes one entry at a time, so it serves both to
 * carry a projection forward as entries arrive and to rebuild it from a whole list. User commands
 * are turned into status entries of the kind `set`, so they go through the same step as reported
 * ones.
 */
import { parseGoalCommand } from '@ostral/core/sessions/goal-commands';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import { isSystemSubtypeEntry } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry, SystemEntry, UserEntry } from '@ostral/core/transcript/session-entry';

export type GoalStatusEntry = SystemEntry<'goal_status'>;

export interface GoalTimeline {
  condition: string;
  entries: GoalStatusEntry[];
  state: 'active' | 'complete';
}

export interface GoalProjection {
  currentGoal: GoalStatusEntry | null;
  timeline: GoalTimeline | null;
}

/**
 * Shared by all sessions without a goal, and frozen because of that; the fold makes new objects
 * instead of changing it.
 */
const NO_GOAL: GoalProjection = Object.freeze({ currentGoal: null, timeline: null });

function advance(timeline: GoalTimeline | null, entry: GoalStatusEntry): GoalProjection {
  // A `check` for `ship it` joins a timeline for `ship it`, even a completed one, which becomes
  // active again. A `set`, another condition or a missing timeline starts a new list with this
  // entry alone.
  const continues = entry.goalKind !== 'set' && timeline?.condition === entry.condition;
  const complete = entry.goalKind === 'complete';
  return {
    currentGoal: complete ? null : entry,
    timeline: {
      condition: entry.condition,
      entries: continues ? [...timeline.entries, entry] : [entry],
      state: complete ? 'complete' : 'active',
    },
  };
}

/** The command shows as a goal at once, before the engine reports it. */
function foldGoalCommand(projection: GoalProjection, entry: UserEntry): GoalProjection {
  // A message with attachments is not read as a command, whatever its text says.
  if (entry.ostral?.attachments?.length) return projection;
  const command = parseGoalCommand(visibleSessionEntryText(entry));
  if (command.kind === 'terminal') return NO_GOAL;
  if (command.kind === 'none' || !entry.session_id) return projection;
  // Passing null drops the earlier timeline, so a command begins afresh even when it repeats the
  // condition.
  return advance(null, {
    type: 'system',
    subtype: 'goal_status',
    goalKind: 'set',
    condition: command.condition,
    uuid: `goal-command:${entry.uuid || 'unknown'}`,
    session_id: entry.session_id,
    ...(typeof entry.timestamp === 'string' && { timestamp: entry.timestamp }),
  });
}

export function foldGoalProjection(projection: GoalProjection, entry: SessionEntry): GoalProjection {
  if (entry.type === 'user') return foldGoalCommand(projection, entry);
  // Other entries give back the same projection object.
  return isSystemSubtypeEntry(entry, 'goal_status') ? advance(projection.timeline, entry) : projection;
}

/**
 * Needed when an entry in the middle has changed, since the fold cannot take back what an earlier
 * entry did.
 */
export function projectGoalTimeline(entries: readonly SessionEntry[]): GoalProjection {
  return entries.reduce(foldGoalProjection, NO_GOAL);
}

export function activeGoalTimeline({ timeline }: GoalProjection): GoalTimeline | undefined {
  return timeline?.state === 'active' ? timeline : undefined;
}
