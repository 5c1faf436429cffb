/*
 * Animates four source icons merging into one report. The icons shrink and fade towards a common
 * point, a card unfolds there, and its rows appear once it is nearly open. The steps are tied
 * together only by their delays and hand-set positions.
 */
import { cn } from '../../ui/cn';
import { BarChart, CARD, Dot, Line } from './skeleton-shapes';
import { Appearing, Moving, type PreviewTileProps, WorkflowPreview } from './workflow-preview';

/**
 * Everything but `picture` is the icon's resting pose and is passed on as such, so an extra field
 * here would end up in the animation. `x` is also the React key.
 */
const ICONS = [
  { x: 18, y: 22, rotate: -8, picture: <BarChart className="size-[18px]" heights={[0.65, 1, 0.45, 0.8]} /> },
  {
    x: 85,
    y: 12,
    rotate: 5,
    picture: (
      <div className="size-4 rounded-full bg-foreground/10 text-center font-semibold text-[9px] text-foreground/50 leading-4">
        $
      </div>
    ),
  },
  {
    x: 148,
    y: 30,
    rotate: -4,
    picture: (
      <div className="grid gap-1">
        <Line width={20} strong />
        <Line width={14} />
        <Line width={17} />
      </div>
    ),
  },
  {
    x: 60,
    y: 82,
    rotate: 7,
    picture: (
      <svg aria-hidden="true" viewBox="0 0 12 14" width={12} className="fill-none stroke-foreground/40">
        <path d="M6 12V3M3 6l3-4 3 4" strokeWidth={1.5} strokeLinecap="round" strokeLinejoin="round" />
      </svg>
    ),
  },
];

export function DataReportPreview(props: PreviewTileProps) {
  // The icons head for 91, 55, which puts the centre of a 38 px tile at 110, 74. That is also the
  // centre of the open report: 30 + 160 / 2 and 20 + 108 / 2. Move or resize one and the other
  // must follow. The report starts at 0.5, as the first icon arrives, and its rows start at 0.85,
  // shortly before it is fully open at 0.9.
  return (
    <WorkflowPreview {...props} width={204}>
      <Moving
        idle={{ height: 0, opacity: 0 }}
        active={{ height: 108, opacity: 1 }}
        duration={0.4}
        delay={0.5}
        className={cn(CARD, 'top-5 left-[30px] w-40 overflow-hidden')}
      >
        <div className="border-foreground/10 border-b p-2.5">
          <Line width="45%" strong />
        </div>
        <Appearing duration={0.25} delay={0.85} className="grid gap-2 p-2.5">
          {['60%', '40%', '50%', '75%'].map((width) => (
            <div key={width} className="flex items-center gap-1.5">
              <Dot size={6} />
              <Line width={width} className="shrink" />
              <div className="ml-auto h-2.5 w-6 shrink-0 rounded-full bg-foreground/10" />
            </div>
          ))}
        </Appearing>
      </Moving>
      {ICONS.map(({ picture, ...place }, index) => (
        <Moving
          key={place.x}
          idle={{ ...place, scale: 1, opacity: 1 }}
          active={{ x: 91, y: 55, rotate: 0, scale: 0.4, opacity: 0 }}
          duration={0.5}
          delay={0.04 * index}
          className={cn(CARD, 'grid size-[38px] place-items-center')}
        >
          {picture}
        </Moving>
      ))}
    </WorkflowPreview>
  );
}
