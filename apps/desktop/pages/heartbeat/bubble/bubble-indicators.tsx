/*
 * Draws what the bubble shows while it waits or records: labels with moving dots, and a level
 * meter with a clock. The components run no timers of their own. The caller passes in the tick or
 * the elapsed seconds, so one tick can move several indicators in step.
 */
import { Sparkles } from 'lucide-react';
import { motion } from 'motion/react';
import { cn } from '../../ui/cn';
import { Spinner } from '../../ui/spinner';
import { useTick } from '../use-tick';
import { BUBBLE_STATES, BUBBLE_SURFACE_STYLE, bubbleItemVariants, bubbleSpring } from './bubble-motion';

export const useDotsTick = (active: boolean) => useTick(400, active);

/** Of a fixed width, so that the text before the dots stands still. */
export function AnimatedDots({ tick }: { tick: number }) {
  // Ticks 0, 1 and 2 give one, two and three dots, and tick 3 starts again with one. The dots are
  // hidden from screen readers, so their changes are not read out.
  return (
    <span aria-hidden className="inline-block w-3 text-left">
      {'.'.repeat((tick % 3) + 1)}
    </span>
  );
}

interface IndicatorProps {
  label?: string;
  tick: number;
}

export function BubbleThinkingIndicator({ label = 'Thinking', tick }: IndicatorProps) {
  return (
    <motion.div
      {...BUBBLE_STATES}
      variants={bubbleItemVariants}
      transition={bubbleSpring}
      className={cn(
        BUBBLE_SURFACE_STYLE,
        'flex w-fit items-center gap-1.5 px-3 py-1.5 text-muted-foreground text-xs',
      )}
    >
      <Sparkles aria-hidden className="size-3 opacity-60" />
      <span>
        {label}
        <AnimatedDots tick={tick} />
      </span>
    </motion.div>
  );
}

/**
 * Has no motion of its own, unlike the thinking indicator, and fills the free width of its row.
 * The polite live region lets screen readers announce the label.
 */
export function BubbleTranscribingIndicator({ label = 'Transcribing', tick }: IndicatorProps) {
  return (
    <div
      aria-live="polite"
      className="flex min-w-0 flex-1 items-center gap-1.5 font-medium text-muted-foreground text-xs"
    >
      <Spinner />
      <span>
        {label}
        <AnimatedDots tick={tick} />
      </span>
    </div>
  );
}

/**
 * Expects whole, non-negative seconds: 65 gives "1:05". Minutes are not rolled over into hours, so
 * 3600 gives "60:00".
 */
function formatRecordingElapsed(seconds: number): string {
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

/** `levels` run from 0 to 1, the oldest first. */
export function BubbleRecordingMeter({
  levels,
  elapsedSeconds,
}: {
  /**
   * A level of 0.5 makes a bar half the meter's height; at 0 only the dashed centre line remains.
   * The bars spread over the full width, so the number of levels sets the gaps between them.
   */
  levels: readonly number[];
  elapsedSeconds: number;
}) {
  // The bars are keyed by position, so when the levels move along by one, the same elements stay
  // and only change their height.
  return (
    <div
      role="status"
      aria-label="Recording"
      aria-live="polite"
      className="flex min-w-0 flex-1 items-center gap-2"
    >
      <div className="relative flex h-5 min-w-0 flex-1 items-center justify-between">
        <span className="absolute inset-x-0 top-1/2 border-destructive/25 border-t border-dashed" />
        {[...levels.entries()].map(([slot, level]) => (
          <span
            key={slot}
            className="relative w-0.5 rounded-full bg-destructive"
            style={{ height: `${level * 100}%` }}
          />
        ))}
      </div>
      <span className="text-2xs text-destructive-text tabular-nums">
        {formatRecordingElapsed(elapsedSeconds)}
      </span>
    </div>
  );
}
