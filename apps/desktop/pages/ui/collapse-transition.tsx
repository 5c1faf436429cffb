import { AnimatePresence, motion, type Transition, useReducedMotion } from 'motion/react';
import type { ReactNode } from 'react';

const EASE = [0.16, 1, 0.3, 1] as const;
const ENTER: Transition = {
  height: { duration: 0.22, ease: EASE },
  opacity: { duration: 0.16, delay: 0.04 },
};
const EXIT: Transition = { height: { duration: 0.18, ease: EASE }, opacity: { duration: 0.1 } };
export const LAYOUT_TRANSITION: Transition = { layout: { duration: 0.22, ease: EASE } };

/** Cuts only vertically, so that shadows and focus rings at the sides survive. */
const COLLAPSE_CLIP = 'inset(0 -4rem)';

interface CollapseTransitionProps {
  className?: string;
  children: ReactNode;
}

/** Grows in and shrinks out. It needs an `AnimatePresence` above it to play its exit. */
export function CollapseTransition({ className, children }: CollapseTransitionProps) {
  const reducedMotion = useReducedMotion();
  return (
    <motion.div
      className={className}
      layout={reducedMotion ? false : 'position'}
      transition={LAYOUT_TRANSITION}
      initial={reducedMotion ? false : { height: 0, opacity: 0, clipPath: COLLAPSE_CLIP }}
      animate={{ height: 'auto', opacity: 1, transition: ENTER, transitionEnd: { clipPath: 'none' } }}
      exit={{
        height: 0,
        opacity: 0,
        clipPath: [COLLAPSE_CLIP, COLLAPSE_CLIP],
        transition: reducedMotion ? { duration: 0 } : EXIT,
      }}
    >
      {children}
    </motion.div>
  );
}

/** Shows its content while `open`. The first render does not animate. */
export function Collapsible({ open, ...props }: CollapseTransitionProps & { open: boolean }) {
  return <AnimatePresence initial={false}>{open && <CollapseTransition {...props} />}</AnimatePresence>;
}
