/*
 * Animates its children between zero height and their natural height, and removes them from the
 * tree once the closing animation has ended. Content that is already open at the first render
 * appears without animation.
 */
import { AnimatePresence, motion, useReducedMotion } from 'motion/react';
import type { ReactNode } from 'react';

export function BriefCollapse({ open, children }: { open: boolean; children: ReactNode }) {
  const reducedMotion = useReducedMotion();
  // Opacity has its own, shorter duration inside the 0.18 s height change: 0.12 s on opening, 0.06
  // s on closing.
  const timing = (fade: number) =>
    reducedMotion
      ? { duration: 0 }
      : ({ duration: 0.18, ease: 'easeOut', opacity: { duration: fade, ease: 'easeOut' } } as const);
  return (
    <AnimatePresence initial={false}>
      {open && (
        <motion.div
          className="overflow-hidden"
          initial={{ height: 0, opacity: 0 }}
          animate={{ height: 'auto', opacity: 1, transition: timing(0.12) }}
          exit={{ height: 0, opacity: 0, transition: timing(0.06) }}
        >
          {children}
        </motion.div>
      )}
    </AnimatePresence>
  );
}
