/*
 * Animates a choice among six cards: one grows and drops slightly, the others fade, and then an
 * arrow slides in beside it.
 */
import { cn } from '../../ui/cn';
import { CARD, Line } from './skeleton-shapes';
import { Moving, type PreviewTileProps, WorkflowPreview } from './workflow-preview';

const TITLE_WIDTHS = ['60%', '75%', '50%', '70%', '55%', '65%'];
/**
 * Counts from zero, so this is the middle card of the top row. The arrow is placed by hand: the
 * card spans 90 to 146 and grows to about 150, just short of 156.4. Another pick needs another
 * arrow position.
 */
const PICKED_CARD = 1;
/**
 * Ends at 0.4 + 0.3 = 0.7, which is the arrow's delay.
 */
const PICKED = { active: { scale: 1.15, y: 8 }, duration: 0.3, delay: 0.4 };
const PASSED_OVER = { active: { opacity: 0.15 }, duration: 0.35, delay: 0.15 };

export function CardPickPreview(props: PreviewTileProps) {
  // Three cards to a row: index 4 gives left 90 and top 74.
  return (
    <WorkflowPreview {...props} width={236}>
      {TITLE_WIDTHS.map((width, index) => (
        <Moving
          key={width}
          idle={{ scale: 1, y: 0, opacity: 1 }}
          {...(index === PICKED_CARD ? PICKED : PASSED_OVER)}
          style={{ left: 22 + 68 * (index % 3), top: 24 + 50 * Math.floor(index / 3) }}
          className={cn(CARD, 'grid h-10 w-14 content-center gap-1.5 px-2')}
        >
          <Line width={width} strong />
          <Line width="100%" />
          <Line width="80%" />
        </Moving>
      ))}
      <Moving
        idle={{ x: -8, opacity: 0 }}
        active={{ x: 0, opacity: 1 }}
        duration={0.25}
        delay={0.7}
        className="absolute top-12 left-[156.4px] flex items-center"
      >
        <div className="-mr-1 h-px w-4 bg-foreground/50" />
        <svg aria-hidden="true" viewBox="0 0 6 8" width={6} className="fill-none stroke-foreground/50">
          <path d="M1 1l4 3-4 3" strokeLinecap="round" strokeLinejoin="round" />
        </svg>
      </Moving>
    </WorkflowPreview>
  );
}
