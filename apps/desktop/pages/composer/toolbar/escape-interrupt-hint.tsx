/*
 * Covers the toolbar with a reminder that a second Esc interrupts the turn, fading it in and out.
 * The caller decides when it shows; this code keeps the announcing element in place and swaps the
 * text inside it.
 */
import { AnimatePresence, motion } from 'motion/react';
import { cn } from '../../ui/cn';
import { Kbd } from '../../ui/kbd';

interface EscapeInterruptHintProps {
  isVisible: boolean;
  className?: string;
}

/**
 * AnimatePresence has to stay mounted around the condition, because it holds the removed span
 * until its fade of 0.15 seconds is over. The output has no box of its own, so the span is
 * positioned against the caller's nearest positioned ancestor.
 */
export function EscapeInterruptHint({ isVisible, className }: EscapeInterruptHintProps) {
  return (
    // It is there before its text, or a screen reader would not speak it.
    <output className="contents">
      <AnimatePresence>
        {isVisible && (
          <motion.span
            className={cn(
              'absolute inset-0 z-local flex items-center justify-center rounded-b-[10px] bg-[color-mix(in_oklab,var(--info)_10%,var(--background))] text-info-text text-sm shadow-tinted [--shadow-color:var(--info)]',
              className,
            )}
            initial={{ opacity: 0 }}
            animate={{ opacity: 1 }}
            exit={{ opacity: 0 }}
            transition={{ duration: 0.15 }}
          >
            <span>
              Press <Kbd>Esc</Kbd> again to interrupt
            </span>
          </motion.span>
        )}
      </AnimatePresence>
    </output>
  );
}
