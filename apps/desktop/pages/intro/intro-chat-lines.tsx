/*
 * Draws the lines of the mock chat: the user's bubble on the right and the agent's with an icon on
 * the left. Both pass their shared props to LineMotion, which moves a line from waiting to landed,
 * reports the landing to the parent and plays the exit.
 */
import { motion } from 'motion/react';
import type { ReactNode } from 'react';
import { cn } from '../ui/cn';
import { SOFT_EASE_OUT } from './scene-timing';

interface LineProps {
  text: string;
  active: boolean;
  /**
   * Staggers the exit by 0.08 seconds a line, so index 3 starts to leave 0.24 seconds after index
   * 0.
   */
  exitIndex: number;
  /**
   * Called when the entry animation has finished, not when the line becomes active.
   */
  onLanded: () => void;
}

const BUBBLE = 'whitespace-pre-line rounded-2xl font-medium text-xl';

/** Holds its place in the column from the start, and shows once it is active. */
function LineMotion({
  active,
  exitIndex,
  onLanded,
  className,
  children,
}: Omit<LineProps, 'text'> & { className: string; children: ReactNode }) {
  // The completion handler receives the name of the variant reached, or the target object in the
  // case of the exit. Comparing it with `landed` keeps the waiting pose and the exit from being
  // reported as landings.
  return (
    <motion.div
      variants={{
        waiting: { opacity: 0, y: 30 },
        landed: { opacity: 1, y: 0, transition: { duration: 0.6, ease: SOFT_EASE_OUT } },
      }}
      initial="waiting"
      animate={active ? 'landed' : 'waiting'}
      exit={{ opacity: 0, y: -20, transition: { duration: 0.35, delay: exitIndex * 0.08, ease: 'easeIn' } }}
      onAnimationComplete={(pose) => pose === 'landed' && onLanded()}
      className={className}
    >
      {children}
    </motion.div>
  );
}

export function IntroChatLine({ text, ...line }: LineProps) {
  return (
    <LineMotion {...line} className={cn(BUBBLE, 'self-end bg-neutral-100 px-5 py-3 text-neutral-900')}>
      {text}
    </LineMotion>
  );
}

export function IntroAgentLine({
  icon,
  iconSize = 'sm',
  text,
  ...line
}: LineProps & { icon: ReactNode; iconSize?: 'lg' | 'sm' }) {
  // The small icon's 9 units plus its margin of 3 equal the large icon's 12, so the bubbles of
  // both sizes start at the same left edge.
  const isLarge = iconSize === 'lg';
  return (
    <LineMotion {...line} className="flex items-start text-neutral-100">
      <div
        className={cn(
          'grid shrink-0 place-items-center rounded-xl rounded-tr-none bg-neutral-900',
          isLarge ? 'size-12 *:size-7' : 'ml-3 size-9 *:size-5',
        )}
      >
        {icon}
      </div>
      <svg aria-hidden="true" width="4" height="8" className="shrink-0 fill-neutral-900">
        <path d="M0 0h4v8a2 2 0 0 0-4 0Z" />
      </svg>
      <p className={cn(BUBBLE, 'rounded-tl-none bg-neutral-900', isLarge ? 'px-5 py-3' : 'px-4 py-1')}>
        {text}
      </p>
    </LineMotion>
  );
}
