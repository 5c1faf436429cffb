/*
 * Draws a card with four checklist rows that get ticked from top to bottom when the tile turns
 * active. The widths in the list double as React keys, so they must differ.
 */
import { cn } from '../../ui/cn';
import { CARD, Line } from './skeleton-shapes';
import { DrawnMark, Moving, type PreviewTileProps, WorkflowPreview } from './workflow-preview';

export function TaskChecklistPreview(props: PreviewTileProps) {
  return (
    <WorkflowPreview {...props}>
      <div className={cn(CARD, 'inset-0 m-auto grid h-fit w-[186px] gap-2.5 p-3')}>
        {['80%', '60%', '83%', '67%'].map((width, index) => {
          // Shared by the tick and the fading of its line, so both start together: 0.4, 0.52, 0.64
          // and 0.76 s. Each lasts 0.2 s and so overlaps the next row by 0.08 s.
          const delay = 0.4 + 0.12 * index;
          return (
            <div key={width} className="flex items-center gap-2">
              <div className="grid size-[11px] place-items-center rounded-[3px] border border-foreground/25">
                <DrawnMark path="M2 5.5 4.2 7.5 8 3" box={10} size={8} delay={delay} />
              </div>
              <Moving
                idle={{ opacity: 1 }}
                active={{ opacity: 0.4 }}
                duration={0.2}
                delay={delay}
                transition={{ ease: 'easeOut' }}
                className="flex-1"
              >
                <Line width={width} className="bg-foreground/25" />
              </Moving>
            </div>
          );
        })}
      </div>
    </WorkflowPreview>
  );
}
