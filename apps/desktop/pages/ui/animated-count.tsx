/*
 * Replays a short scale animation by using the number of changes as the key, so that each change
 * mounts a new span. With no changes yet, or with reduced motion, the scale stays at 1.
 */
import { motion, useReducedMotion } from 'motion/react';
import { type ReactNode, useState } from 'react';
import { cn } from './cn';

interface AnimatedCountProps {
  value: unknown;
  className?: string;
  children: ReactNode;
}

/** Pops each time `value` changes, but not when first shown. */
export function AnimatedCount({ value, className, children }: AnimatedCountProps) {
  const reducedMotion = useReducedMotion();
  const [seen, setSeen] = useState({ value, changes: 0 });
  // Setting state while rendering makes React render again at once. `Object.is` ends that after
  // one round, even for `NaN`.
  if (!Object.is(seen.value, value)) setSeen({ value, changes: seen.changes + 1 });

  return (
    <motion.span
      key={seen.changes}
      className={cn('inline-block', className)}
      initial={{ scale: 1 }}
      animate={{ scale: seen.changes === 0 || reducedMotion ? 1 : [1, 1.2, 1] }}
      transition={{ duration: 0.26, times: [0, 0.35, 1], ease: 'easeOut' }}
    >
      {children}
    </motion.span>
  );
}
