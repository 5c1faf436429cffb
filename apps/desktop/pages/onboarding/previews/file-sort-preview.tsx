/*
 * Animates seven overlapping pages being sorted into two labelled zones. Each page straightens,
 * shrinks and moves to its slot while its content fades, leaving an empty outline.
 */
import { cn } from '../../ui/cn';
import { PreviewSkeletonTiles } from './preview-skeleton-tiles';
import { CARD } from './skeleton-shapes';
import { Appearing, Moving, type PreviewTileProps, WorkflowPreview } from './workflow-preview';

/**
 * The rest of each entry is used directly as a style. In a width of 240 the second zone spans 122
 * to 234, 8 px after the first ends.
 */
const ZONES = [
  { label: 'Clean', left: 6, width: 108 },
  { label: 'Keep', left: 122, right: 6 },
];

/**
 * Positions are for the unscaled 64 by 84 page. Shrinking to 0.55 about the centre insets it by
 * 14.4 and 18.9 px, so a sorted x of -1 shows at 13.4, inside the first zone. `as const` keeps
 * `page` a literal that can index the tiles.
 */
const FILES = [
  { page: 'a', idle: { x: 20, y: 16, rotate: -11 }, sorted: { x: -1, y: 17 } },
  { page: 'b', idle: { x: 49, y: 37, rotate: 7 }, sorted: { x: 31, y: 17 } },
  { page: 'c', idle: { x: 94, y: 11, rotate: -5 }, sorted: { x: 63, y: 17 } },
  { page: 'd', idle: { x: 32, y: 57, rotate: 10 }, sorted: { x: -1, y: 60 } },
  { page: 'e', idle: { x: 128, y: 19, rotate: 6 }, sorted: { x: 119, y: 17 } },
  { page: 'f', idle: { x: 156, y: 47, rotate: -10 }, sorted: { x: 147, y: 17 } },
  { page: 'g', idle: { x: 84, y: 53, rotate: -3 }, sorted: { x: 175, y: 17 } },
] as const;

/** The border grows by what the shrinking takes from it. */
const SORTED = { rotate: 0, scale: 0.55, borderWidth: '1.818px' };

export function FileSortPreview(props: PreviewTileProps) {
  return (
    <WorkflowPreview {...props} width={240}>
      {ZONES.map(({ label, ...place }) => (
        <Appearing
          key={label}
          returnDuration={0.3}
          style={place}
          className="absolute top-[18px] bottom-3 rounded-[6px] border border-foreground/20 border-dashed px-1.5 pt-0.5 text-[8px] text-muted-foreground leading-3"
        >
          {label}
        </Appearing>
      ))}
      {FILES.map(({ page, idle, sorted }, index) => {
        // Shared by the page and its content, so the two stay in step. Delays run from 0.08 to
        // 0.2.
        const timing = { duration: 1, delay: 0.08 + 0.02 * index, returnDuration: 0.35 };
        return (
          <Moving
            key={page}
            idle={{ ...idle, scale: 1, borderWidth: '1px' }}
            active={{ ...sorted, ...SORTED }}
            {...timing}
            className={cn(CARD, 'h-[84px] w-16 rounded-[8px] p-[7px] pt-[9px]')}
          >
            <Moving idle={{ opacity: 1 }} active={{ opacity: 0 }} {...timing} className="h-full">
              {PreviewSkeletonTiles[page]}
            </Moving>
          </Moving>
        );
      })}
    </WorkflowPreview>
  );
}
