/*
 * Puts a goal's condition, its running time and a clear button into one composer row. A label
 * passed in takes precedence over the one counted from `startedAt`, and the remaining props go on
 * to the button, which renders nothing without a handler.
 */
import { ComposerRailRow } from '../dock/composer-dock';
import { ClearGoalButton, type ClearGoalProps } from './clear-goal-button';
import { GoalStatusChip } from './goal-status-chip';
import { useElapsedLabel } from './use-elapsed-label';

interface GoalChipRailProps extends ClearGoalProps {
  condition: string;
  startedAt?: string | number;
  elapsedLabel?: string;
}

/** A goal of which no timeline is known. */
export function GoalChipRail({ condition, startedAt, elapsedLabel, ...clear }: GoalChipRailProps) {
  const elapsed = useElapsedLabel(startedAt);
  return (
    <ComposerRailRow>
      <GoalStatusChip
        variant="row"
        condition={condition}
        elapsedLabel={elapsedLabel ?? elapsed}
        actions={<ClearGoalButton {...clear} />}
      />
    </ComposerRailRow>
  );
}
