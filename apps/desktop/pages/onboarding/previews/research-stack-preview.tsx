/*
 * Draws three overlapping cards that slide apart and shrink when the tile turns active. The card
 * contents are static elements built once at module level, and the component only places them.
 * Each card nests two movements, the outer for position and scale, the inner for fading its
 * content, and both follow the flag that `WorkflowPreview` hands down.
 */
import { Building2, type LucideIcon, Mail } from 'lucide-react';
import { cn } from '../../ui/cn';
import { CARD, Dot, GlyphHead, Line } from './skeleton-shapes';
import { Moving, type PreviewTileProps, WorkflowPreview } from './workflow-preview';

const note = (glyph: LucideIcon) => (
  <>
    <GlyphHead glyph={glyph} />
    <Line width="100%" />
    <Line width="85%" />
    <Line width="60%" />
  </>
);

const points = ['75%', '50%', '85%', '60%'].map((width) => (
  <div key={width} className="flex items-center gap-1.5">
    <Dot size={5} />
    <Line width={width} />
  </div>
));

/**
 * Horizontal offsets in pixels. `stacked` is also the React key, so its values must differ. At
 * scale 0.88 a 136 px card shrinks about 8 px on each side, so the last one, at 78, spans roughly
 * 86 to 206 of the 224 px.
 */
const CARDS = [
  { stacked: 42, spread: 6, content: note(Building2) },
  { stacked: 44, spread: 42, content: note(Mail) },
  { stacked: 46, spread: 78, content: points },
];

/**
 * The z-indexes run 3, 2, 1, which puts the first card on top; its content alone is visible when
 * idle.
 */
export function ResearchStackPreview(props: PreviewTileProps) {
  return (
    <WorkflowPreview {...props} width={224}>
      <Moving
        idle={{ y: 0 }}
        active={{ y: -4 }}
        duration={0.4}
        delay={0.05}
        className="absolute top-5 left-[100px]"
      >
        <Dot size={20} />
      </Moving>
      <div className="isolate">
        {CARDS.map(({ stacked, spread, content }, index) => (
          <Moving
            key={stacked}
            idle={{ x: stacked, scale: 1 }}
            active={{ x: spread, scale: 0.88 }}
            duration={0.5}
            delay={0.05 + 0.05 * index}
            style={{ zIndex: CARDS.length - index }}
            className={cn(CARD, 'top-[34px] h-[88px] w-[136px] px-3')}
          >
            <Moving
              idle={{ opacity: index === 0 ? 1 : 0 }}
              active={{ opacity: 1 }}
              duration={0.25}
              delay={0.5 + 0.06 * index}
              className="grid h-full content-center gap-2.5"
            >
              {content}
            </Moving>
          </Moving>
        ))}
      </div>
    </WorkflowPreview>
  );
}
