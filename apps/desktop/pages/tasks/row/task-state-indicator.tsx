/*
 * Draws a task's state as a box with a mark on it, looked up by state. With `onClick` the drawing
 * sits in a button, and without it in a plain image; both share label, tooltip and picture.
 */
import type { ReactNode } from 'react';
import { cn } from '../../ui/cn';
import { WithTooltip } from '../../ui/tooltip';
import type { TaskDisplayState } from '../model/task-display-state';

/**
 * Centred in the 22 by 22 view box: 3.5 + 15 / 2 = 11. The working mark traces the same rectangle,
 * so a change here moves both outlines together.
 */
const BOX = { x: 3.5, y: 3.5, width: 15, height: 15, rx: 4 };

/** Drawn over the box; the other states have the plain box. */
const MARKS: Partial<Record<TaskDisplayState, ReactNode>> = {
  done: <path className="task-mark-settle" d="M7.2 11.2 9.7 13.7 15.1 7.9" />,
  canceled: <path className="task-mark-settle" d="M8 8 14 14M14 8 8 14" />,
  waiting: <path d="M11 6.8V11l3.8 2.6" />,
  blocked: <path className="text-destructive" stroke="currentColor" d="M7.5 11h7" strokeWidth={2} />,
  working: <rect {...BOX} className="task-mark-working text-accent" stroke="currentColor" pathLength={100} />,
  needsReview: (
    <g className="task-mark-pulse text-info-text" stroke="currentColor">
      <path d="M11 10.5V15" strokeWidth={1.6} />
      <circle cx={11} cy={7.6} r={1.2} fill="currentColor" stroke="none" />
    </g>
  ),
};

interface TaskStateIndicatorProps {
  state: TaskDisplayState;
  actionLabel: string;
  /** Without it the indicator is only a picture. */
  onClick?: () => void;
}

export function TaskStateIndicator({ state, actionLabel, onClick }: TaskStateIndicatorProps) {
  // The hover and press styles of the box depend on `group/indicator`, which is set along with
  // `onClick`, so a mere picture does not react to the pointer.
  const shared = {
    'aria-label': actionLabel,
    'data-todo-indicator-state': state,
    className: cn(
      'flex size-[22px] items-center justify-center rounded-md text-muted-foreground',
      onClick && 'focus-ring group/indicator hover:text-foreground',
    ),
    children: (
      <svg
        aria-hidden
        viewBox="0 0 22 22"
        className="size-5"
        fill="none"
        stroke="currentColor"
        strokeLinecap="round"
        strokeLinejoin="round"
        strokeWidth={1.2}
      >
        <rect
          {...BOX}
          className="stroke-foreground/35 transition-colors group-hover/indicator:stroke-foreground/70 group-active/indicator:fill-foreground/6"
        />
        {MARKS[state]}
      </svg>
    ),
  };
  // A span has no role that can carry a name, so role="img" is what makes the aria-label count.
  // The svg itself is hidden from assistive technology.
  return (
    <WithTooltip content={actionLabel}>
      {onClick ? <button type="button" onClick={onClick} {...shared} /> : <span role="img" {...shared} />}
    </WithTooltip>
  );
}
