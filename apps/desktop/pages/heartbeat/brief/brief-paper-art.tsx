/*
 * Draws a decorative sheet of paper that tilts into place and back, with stronger colours and a
 * dot when the brief is fresh.
 */
import { motion, useReducedMotion } from 'motion/react';
import { cn } from '../../ui/cn';

/**
 * Serves as both start and end state, so the sheet leaves the way it came: between -2 and -5
 * degrees, shifted by 2 px, while it fades.
 */
const AWAY = { opacity: 0, rotate: -2, y: 2 };

/** A sheet that peeks over the lower edge of the folded card. It needs an `AnimatePresence` to play its exit. */
export function BriefPaperArt({ fresh }: { fresh: boolean }) {
  // Reduced motion sets the duration to 0: the sheet still appears and goes, but in one step.
  const reducedMotion = useReducedMotion();
  return (
    <motion.svg
      aria-hidden
      viewBox="0 0 50 66"
      width={50}
      height={66}
      strokeLinecap="round"
      strokeLinejoin="round"
      className={cn(
        'pointer-events-none absolute top-2.5 right-28 hidden md:block',
        fresh ? 'fill-info/15 stroke-info/70' : 'fill-foreground/3 stroke-foreground/20',
      )}
      initial={AWAY}
      animate={{ opacity: 1, rotate: -5, y: 0 }}
      exit={AWAY}
      transition={{ duration: reducedMotion ? 0 : 0.16, ease: 'easeOut' }}
    >
      <path d="M6 3h27l14 14v43a3 3 0 0 1-3 3H6a3 3 0 0 1-3-3V6a3 3 0 0 1 3-3Z" />
      <path d="M33 3v11a3 3 0 0 0 3 3h11" />
      <path d="M11 16h14M11 24h28M11 32h22" strokeWidth={2} />
      {fresh && <circle cx={43} cy={6} r={3.5} className="fill-accent stroke-none" />}
    </motion.svg>
  );
}
