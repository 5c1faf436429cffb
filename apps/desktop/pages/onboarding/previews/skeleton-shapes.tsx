import type { LucideIcon } from 'lucide-react';
import { cn } from '../../ui/cn';

export const CARD = 'absolute rounded-md border border-foreground/12 bg-background';
export const CENTRED_ROW = `${CARD} inset-x-0 mx-auto flex items-center gap-1.5 px-1.5`;
export const MARKER_DOT = 'absolute size-[5px] rounded-full bg-foreground/50';

/** A line of text. Without a width it fills its row. */
export function Line({
  width,
  strong,
  className,
}: {
  width?: number | string;
  strong?: boolean;
  className?: string;
}) {
  return (
    <div
      className={cn(
        'rounded-full',
        strong ? 'h-[3px] bg-foreground/25' : 'h-0.5 bg-foreground/15',
        width === undefined ? 'flex-1' : 'shrink-0',
        className,
      )}
      style={{ width }}
    />
  );
}

export function Dot({ size }: { size: number }) {
  return <div className="shrink-0 rounded-full bg-foreground/15" style={{ width: size, height: size }} />;
}

/** A small glyph beside a title line and a sub-line. */
export function GlyphHead({ glyph: Glyph }: { glyph: LucideIcon }) {
  return (
    <div className="flex w-full items-center gap-1.5">
      <Glyph className="size-[13px] shrink-0 text-foreground/40" />
      <div className="grid flex-1 gap-1">
        <Line width="80%" strong />
        <Line width="50%" />
      </div>
    </div>
  );
}

/** Bars that stand on the bottom edge, with heights as fractions of the box. */
export function BarChart({ heights, className }: { heights: number[]; className: string }) {
  return (
    <div className={cn('flex items-end gap-0.5', className)}>
      {heights.map((height) => (
        <div
          key={height}
          className="flex-1 rounded-t-[1px] bg-foreground/20"
          style={{ height: `${height * 100}%` }}
        />
      ))}
    </div>
  );
}
