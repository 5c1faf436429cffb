/*
 * Draws the previous and next buttons around a position such as "2 / 5". It holds no state: the
 * caller owns the index and moves it in the callbacks.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { IconButton } from '../../ui/icon-button';

interface ReviewQueueNavigatorProps {
  /** What the buttons step through, for their names. */
  noun: string;
  /**
   * Counts from zero, so 1 is shown as 2.
   */
  activeIndex: number;
  count: number;
  onPrevious: () => void;
  onNext: () => void;
}

export function ReviewQueueNavigator({
  noun,
  activeIndex,
  count,
  onPrevious,
  onNext,
}: ReviewQueueNavigatorProps) {
  // With one entry or none there is nowhere to step. Otherwise the buttons are disabled at the
  // ends, as stepping does not wrap.
  if (count < 2) return null;
  return (
    <div className="flex shrink-0 items-center gap-1">
      <IconButton
        data-stepper
        size="sm"
        label={`Previous ${noun}`}
        disabled={activeIndex === 0}
        onClick={onPrevious}
      >
        <ChevronLeft />
      </IconButton>
      <span className="text-muted-foreground text-xs tabular-nums">{`${activeIndex + 1} / ${count}`}</span>
      <IconButton
        data-stepper
        size="sm"
        label={`Next ${noun}`}
        disabled={activeIndex === count - 1}
        onClick={onNext}
      >
        <ChevronRight />
      </IconButton>
    </div>
  );
}
