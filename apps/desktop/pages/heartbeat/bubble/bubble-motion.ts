/*
 * Holds the motion settings for bubbles, as plain data for the `motion` library. Its variant sets
 * share the state names hidden, visible and exit, which `BUBBLE_STATES` also uses, so a parent's
 * state can pass down to its children by name.
 */
import type { Transition, Variants } from 'motion/react';

export const bubbleSpring: Transition = { type: 'spring', stiffness: 280, damping: 30, mass: 0.6 };

/** Class names. */
export const BUBBLE_SURFACE_STYLE = 'rounded-full border bg-background shadow-minimal';

export const bubbleStackVariants: Variants = {
  hidden: { opacity: 0 },
  visible: { opacity: 1, transition: { delayChildren: 0.02, staggerChildren: 0.04 } },
  exit: { opacity: 0, transition: { staggerChildren: 0.02, staggerDirection: -1 } },
};

/**
 * Enters from 8 px below and leaves 8 px upwards. Only the entry takes `duration`: items rise in
 * 0.22 s and the composer in 0.18 s, while both leave in 0.14 s.
 */
function rising(duration: number): Variants {
  return {
    hidden: { opacity: 0, y: 8 },
    visible: { opacity: 1, y: 0, transition: { duration, ease: 'easeOut' } },
    exit: { opacity: 0, y: -8, transition: { duration: 0.14, ease: 'easeIn' } },
  };
}

export const bubbleItemVariants = rising(0.22);
export const bubbleComposerVariants = rising(0.18);

export const bubbleFadeVariants: Variants = {
  hidden: { opacity: 0 },
  visible: { opacity: 1, transition: { duration: 0.16, ease: 'easeOut' } },
  exit: { opacity: 0, transition: { duration: 0.12, ease: 'easeIn' } },
};

/** Spread on an element that plays its variants by itself. */
export const BUBBLE_STATES = { initial: 'hidden', animate: 'visible', exit: 'exit' } as const;
