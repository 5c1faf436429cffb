/*
 * Animates leads passing through three columns: each dot stops where its lead drops out, and those
 * that reach the end get a mail icon. One table drives both the dots and the icons.
 */
import { Mail } from 'lucide-react';
import { cn } from '../../ui/cn';
import { CARD, Line } from './skeleton-shapes';
import { Appearing, Moving, type PreviewTileProps, WorkflowPreview } from './workflow-preview';

/** Each lead's row, and how many of the two stages it passes. */
const LEADS = [
  { top: 40, passes: 2 },
  { top: 57, passes: 0 },
  { top: 74, passes: 1 },
  { top: 91, passes: 0 },
  { top: 108, passes: 2 },
];

/**
 * Picks the motion by stages passed. The targets centre an 8 px dot in its column: 40 in the
 * first, 106 in the second, 172 in the third.
 */
function journey(passes: number, index: number) {
  const delay = 0.04 + 0.05 * index;
  if (passes === 2) return { active: { x: 172 }, duration: 0.7, delay };
  if (passes === 0) return { active: { opacity: 0.15 }, duration: 0.3, delay: 0.3 + 0.05 * index };
  // Opacity has its own timing so that the dot arrives before it fades: the lead at index 2 moves
  // from 0.14 to 0.49 and fades from 0.5.
  return {
    active: { x: 106, opacity: 0.15 },
    duration: 0.35,
    delay,
    transition: { opacity: { duration: 0.3, delay: 0.5 } },
  };
}

export function PipelineFilterPreview(props: PreviewTileProps) {
  // Filtering renumbers the leads, so the icons at 40 and 108 start at 0.85 and 0.91. Being 10 px
  // high, they sit 1 px higher to centre on the dots.
  return (
    <WorkflowPreview {...props} width={220}>
      {[16, 82, 148].map((left) => (
        <div key={left} style={{ left }} className={cn(CARD, 'top-5 h-[110px] w-14')}>
          <Line width="50%" strong className="mx-auto mt-2" />
        </div>
      ))}
      {[75, 141].map((left) => (
        <div key={left} style={{ left }} className="absolute top-[74px] h-px w-1 bg-foreground/25" />
      ))}
      {LEADS.map(({ top, passes }, index) => (
        <Moving
          key={top}
          idle={{ x: 40, opacity: 1 }}
          {...journey(passes, index)}
          style={{ top }}
          className="absolute size-2 rounded-full bg-foreground/35"
        />
      ))}
      {LEADS.filter(({ passes }) => passes === 2).map(({ top }, index) => (
        <Appearing
          key={top}
          delay={0.85 + 0.06 * index}
          style={{ top: top - 1 }}
          className="absolute left-[184px]"
        >
          <Mail className="size-2.5 text-foreground/60" />
        </Appearing>
      ))}
    </WorkflowPreview>
  );
}
