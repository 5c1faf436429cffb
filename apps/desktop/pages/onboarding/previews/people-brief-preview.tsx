/*
 * Animates three avatars flying into a meeting card, which then grows to list a row for each
 * person.
 */
import { cn } from '../../ui/cn';
import { CARD, Dot, Line } from './skeleton-shapes';
import { Appearing, Moving, type PreviewTileProps, WorkflowPreview } from './workflow-preview';

/**
 * `y` is also the React key, so it must differ between avatars.
 */
const AVATARS = [
  { x: 178, y: 20 },
  { x: 16, y: 50 },
  { x: 180, y: 96 },
];

export function PeopleBriefPreview(props: PreviewTileProps) {
  // The closed height of 54 barely covers the 52 px heading, and the clipping hides the rows until
  // the card grows. The avatars aim at 112, 58, so an 18 px dot centres on 121, 67, the middle of
  // the closed card.
  return (
    <WorkflowPreview {...props} width={218}>
      <Moving
        idle={{ height: 54 }}
        active={{ height: 106 }}
        duration={0.4}
        delay={0.45}
        className={cn(CARD, 'top-10 left-10 w-[162px] overflow-hidden px-3')}
      >
        <div className="grid h-[52px] content-center gap-2">
          <Line width="25%" />
          <Line width="70%" strong />
          <Line width="45%" />
        </div>
        <Appearing duration={0.25} delay={0.78} className="grid gap-1.5">
          {[0.9, 0.65, 0.8].map((share) => (
            <div key={share} className="flex items-center gap-1.5">
              <Dot size={10} />
              <Line />
              <Line width={28 * share} />
            </div>
          ))}
        </Appearing>
      </Moving>
      {AVATARS.map((place, index) => (
        <Moving
          key={place.y}
          idle={{ ...place, opacity: 1 }}
          active={{ x: 112, y: 58, opacity: 0 }}
          duration={0.35}
          delay={0.05 + 0.06 * index}
          className="absolute"
        >
          <Dot size={18} />
        </Moving>
      ))}
    </WorkflowPreview>
  );
}
