/*
 * Matches the goal on display against the transcript. A timeline with any entry beyond its first
 * `set` is out, and so is a latest resolution other than `confirm`, even if an earlier one
 * confirmed.
 */
import { isSystemSubtypeEntry } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { GoalTimeline } from '../../stores/session/reducer/goal-projection';

const isResolution = (entry: SessionEntry) =>
  isSystemSubtypeEntry(entry, 'task_contract_confirmation_resolution');

/** Whether the goal came from the user's last confirmation of a task contract, and has not been checked yet. */
export function isGoalJustConfirmed(entries: readonly SessionEntry[], timeline: GoalTimeline): boolean {
  if (timeline.state !== 'active' || timeline.entries.length !== 1 || timeline.entries[0]?.goalKind !== 'set')
    return false;
  const resolution = entries.findLast(isResolution);
  if (resolution?.decision !== 'confirm') return false;
  // Called only when the resolution has no condition of its own, or a blank one; goals set before
  // the resolution are cut off.
  const producedGoal = () =>
    entries
      .slice(entries.lastIndexOf(resolution))
      .filter((entry) => isSystemSubtypeEntry(entry, 'goal_status'))
      .find(({ goalKind }) => goalKind === 'set');
  return (resolution.goalCondition?.trim() || producedGoal()?.condition.trim()) === timeline.condition.trim();
}
