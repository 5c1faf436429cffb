/*
 * Animates scattered calendar and mail cards lining up in one column, after which a dot marks the
 * first.
 */
import { Calendar, Mail } from 'lucide-react';
import { cn } from '../../ui/cn';
import { CARD, GlyphHead, MARKER_DOT } from './skeleton-shapes';
import { Appearing, Moving, type PreviewTileProps, WorkflowPreview } from './workflow-preview';

/**
 * Starting poses. `x` is also the React key, so it must differ between cards.
 */
const CARDS = [
  { glyph: Calendar, x: 128, y: 20, rotate: -8 },
  { glyph: Mail, x: 22, y: 25, rotate: 6 },
  { glyph: Calendar, x: 60, y: 80, rotate: -5 },
  { glyph: Mail, x: 142, y: 65, rotate: 4 },
  { glyph: Mail, x: 88, y: 96, rotate: -3 },
];

export function CalendarMailPreview(props: PreviewTileProps) {
  // Active tops run 8, 36, 64, 92, 120, which leaves 4 px between cards 24 px high. The dot sits
  // 10 px left of the column.
  return (
    <WorkflowPreview {...props} width={252}>
      {CARDS.map(({ glyph, ...idle }, index) => (
        <Moving
          key={idle.x}
          idle={idle}
          active={{ x: 78, y: 8 + 28 * index, rotate: 0 }}
          duration={1}
          delay={0.06 + 0.04 * index}
          returnDuration={0.35}
          className={cn(CARD, 'flex h-6 w-[90px] px-1.5')}
        >
          <GlyphHead glyph={glyph} />
        </Moving>
      ))}
      <Appearing delay={0.95} className={MARKER_DOT} style={{ left: 68, top: 18 }} />
    </WorkflowPreview>
  );
}
