/*
 * A small bin button that clears the goal, and nothing at all where no handler is given; the
 * handler is called without the click event.
 */
import { Trash2 } from 'lucide-react';
import { IconButton } from '../../ui/icon-button';

export interface ClearGoalProps {
  onClearGoal?: () => void;
  clearDisabled?: boolean;
}

export function ClearGoalButton({ onClearGoal, clearDisabled }: ClearGoalProps) {
  if (!onClearGoal) return null;
  return (
    <IconButton
      size="sm"
      label="Clear goal"
      disabled={clearDisabled}
      className="disabled:opacity-40"
      onClick={() => onClearGoal()}
    >
      <Trash2 />
    </IconButton>
  );
}
