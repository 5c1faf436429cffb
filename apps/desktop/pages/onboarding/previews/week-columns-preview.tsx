/*
 * Draws five day columns, of which all but the picked one fade when the tile turns active, and
 * then a dot appears above the one that stays.
 */
import { cn } from '../../ui/cn';
import { CARD, Line, MARKER_DOT } from './skeleton-shapes';
import { Appearing, Moving, type PreviewTileProps, WorkflowPreview } from './workflow-preview';

/**
 * Block heights in pixels, one list per column. A height is the key within its column and the
 * joined list is the column's key, so neither may repeat.
 */
const BLOCK_HEIGHTS = [
  [20, 12, 15],
  [26, 18],
  [22, 14, 18],
  [16, 20],
  [18, 12, 14],
];
/**
 * Column 2 starts at 23 + 80 = 103 and is 34 px wide, so its centre is 120, the middle of the
 * drawing. The marker's fixed position relies on this.
 */
const PICKED_DAY = 2;

export function WeekColumnsPreview(props: PreviewTileProps) {
  return (
    <WorkflowPreview {...props} width={240}>
      {BLOCK_HEIGHTS.map((heights, day) => (
        <Moving
          key={heights.join()}
          idle={{ opacity: 1 }}
          active={{ opacity: day === PICKED_DAY ? 1 : 0.18 }}
          duration={0.35}
          delay={0.15}
          style={{ left: 23 + 40 * day }}
          className={cn(CARD, 'top-[25px] flex h-[100px] w-[34px] flex-col gap-[3px] p-1')}
        >
          <Line width="60%" className="mx-auto my-0.5" />
          {heights.map((height) => (
            <div
              key={height}
              style={{ height }}
              className={cn('rounded-[2px]', day === PICKED_DAY ? 'bg-foreground/20' : 'bg-foreground/8')}
            />
          ))}
        </Moving>
      ))}
      <Appearing delay={0.45} className={MARKER_DOT} style={{ left: 118, top: 15 }} />
    </WorkflowPreview>
  );
}
