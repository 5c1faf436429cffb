/*
 * Animates loose dots becoming a tidy contact list: the dots and their dashed circle collapse,
 * rows rise in their place, and each row then gets a tick.
 */
import { CENTRED_ROW, Dot, Line, MARKER_DOT } from './skeleton-shapes';
import { DrawnMark, Moving, type PreviewTileProps, rowTop, WorkflowPreview } from './workflow-preview';

/**
 * Offsets from 110, 75, which is the circle's centre (60 + 50, 25 + 50), so moving to zero gathers
 * the dots there. `x` is also the React key.
 */
const SCATTER = [
  { x: -20, y: -15 },
  { x: 25, y: -8 },
  { x: -10, y: 20 },
  { x: 15, y: 25 },
  { x: 30, y: 5 },
];
/**
 * One row for each width; the widths are React keys too, so they must differ.
 */
const NAME_WIDTHS = ['60%', '40%', '50%', '67%'];
const LIST = { count: NAME_WIDTHS.length, height: 20, gap: 8 };

export function ContactListPreview(props: PreviewTileProps) {
  // Rows start at 0.35, as the dots finish. The first row settles at 0.65 and its tick starts at
  // 0.75; for the fourth these are 0.83 and 0.9.
  return (
    <WorkflowPreview {...props} width={220}>
      <Moving
        idle={{ scale: 1, opacity: 1 }}
        active={{ scale: 0.3, opacity: 0 }}
        duration={0.4}
        className="absolute top-[25px] left-[60px] size-[100px] rounded-full border border-foreground/20 border-dashed"
      />
      {SCATTER.map((offset) => (
        <Moving
          key={offset.x}
          idle={{ ...offset, opacity: 1 }}
          active={{ x: 0, y: 0, opacity: 0 }}
          duration={0.35}
          className={MARKER_DOT}
          style={{ left: 110, top: 75 }}
        />
      ))}
      {NAME_WIDTHS.map((width, index) => (
        <Moving
          key={width}
          idle={{ y: 8, opacity: 0 }}
          active={{ y: 0, opacity: 1 }}
          duration={0.3}
          delay={0.35 + 0.06 * index}
          className={CENTRED_ROW}
          style={{ top: rowTop(index, LIST), width: 170, height: LIST.height }}
        >
          <Dot size={8} />
          <Line width={width} />
          <div className="ml-auto grid h-2 w-[11px] place-items-center rounded-[2px] bg-foreground/10">
            <DrawnMark path="M1.5 4 3.2 5.8 6.5 2.2" box={8} size={6} delay={0.75 + 0.05 * index} />
          </div>
        </Moving>
      ))}
    </WorkflowPreview>
  );
}
