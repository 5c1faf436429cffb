import { type HTMLMotionProps, motion, type TargetAndTransition, type Transition } from 'motion/react';
import { createContext, type ReactNode, use } from 'react';
import { cn } from '../../ui/cn';
import { NoiseTexture } from '../../ui/noise';

export interface PreviewTileProps {
  active: boolean;
  className?: string;
}

const TILE_HEIGHT = 150;
const STANDARD_EASING = [0.4, 0, 0.2, 1] as const;

const ActiveContext = createContext(false);

interface WorkflowPreviewProps extends PreviewTileProps {
  /** The drawing's own width in pixels. It stands in the middle of the tile, whatever that one's width. */
  width?: number;
  children: ReactNode;
}

/** The frame of every tile. What moves inside it follows its `active` flag. */
export function WorkflowPreview({ active, className, width, children }: WorkflowPreviewProps) {
  return (
    <div
      aria-hidden
      data-active={active}
      className={cn('relative h-[150px] overflow-hidden rounded-[4px] bg-foreground/3', className)}
    >
      <NoiseTexture className="absolute inset-0" opacity={0.05} blendMode="multiply" />
      <div className="absolute inset-y-0 left-1/2 -translate-x-1/2" style={{ width: width ?? '100%' }}>
        <ActiveContext value={active}>{children}</ActiveContext>
      </div>
    </div>
  );
}

/** The top of a row in a list that is centred in the tile. */
export function rowTop(
  index: number,
  { count, height, gap }: { count: number; height: number; gap: number },
): number {
  return Math.round((TILE_HEIGHT - (count * height + (count - 1) * gap)) / 2) + index * (height + gap);
}

/** Seconds. The way back has no delay. */
interface Timing {
  duration: number;
  delay?: number;
  returnDuration?: number;
  /** Laid over the way there, for keyframes or for a property with a timing of its own. */
  transition?: Transition;
}

interface Poses extends Timing {
  idle: TargetAndTransition;
  active: TargetAndTransition;
}

function usePose({ idle, active, duration, delay = 0, returnDuration = 0.25, transition }: Poses) {
  return use(ActiveContext)
    ? { ...active, transition: { ease: STANDARD_EASING, duration, delay, ...transition } }
    : { ...idle, transition: { ease: STANDARD_EASING, duration: returnDuration } };
}

type BoxProps = Pick<HTMLMotionProps<'div'>, 'className' | 'style' | 'children'>;

/** A box with one pose in the idle picture and another in the active one. */
export function Moving({ className, style, children, ...poses }: Poses & BoxProps) {
  return (
    <motion.div initial={false} animate={usePose(poses)} className={className} style={style}>
      {children}
    </motion.div>
  );
}

/** A box that only the active picture shows. */
export function Appearing({ duration = 0.2, ...props }: Partial<Timing> & BoxProps) {
  return <Moving idle={{ opacity: 0 }} active={{ opacity: 1 }} duration={duration} {...props} />;
}

/** A row that dims as the scan passes it, and then settles at its own strength. */
export function ScannedRow({
  index,
  dip,
  end,
  ...props
}: { index: number; dip: number; end: number } & BoxProps) {
  return (
    <Moving
      idle={{ opacity: 1 }}
      active={{ opacity: [null, dip, end] }}
      duration={0.8}
      delay={0.07 * index}
      transition={{ times: [0, 0.25, 1] }}
      {...props}
    />
  );
}

/** A tick or a cross, drawn by growing its stroke. `box` is the side of the path's coordinates, `size` in pixels. */
export function DrawnMark({
  path,
  box,
  size,
  delay,
}: {
  path: string;
  box: number;
  size: number;
  delay: number;
}) {
  const pose = usePose({
    idle: { pathLength: 0, opacity: 0 },
    active: { pathLength: 1, opacity: 1 },
    duration: 0.2,
    delay,
    returnDuration: 0.15,
    transition: { ease: 'easeOut', opacity: { duration: 0.15, delay } },
  });
  return (
    <svg
      aria-hidden="true"
      viewBox={`0 0 ${box} ${box}`}
      width={size}
      height={size}
      className="fill-none stroke-foreground/70"
    >
      <motion.path
        d={path}
        initial={false}
        animate={pose}
        strokeWidth={1.5}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
