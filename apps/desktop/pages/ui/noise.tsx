/*
 * Lays a faint pixel pattern over an element by repeating a tiny inline image and blending it with
 * what lies beneath, either evenly or as a strip along the bottom. Both forms are hidden from
 * screen readers and let presses through to the content.
 */
import type { CSSProperties } from 'react';
import { cn } from './cn';

/** 4 × 4 pixels, transparent but for two black ones. */
const NOISE_TILE =
  'url("data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAQAAAAECAYAAACp8Z5+AAAAEklEQVR42mNgYGD4z0AswK4SAFXuAf/Di4WJAAAAAElFTkSuQmCC")';

interface NoiseTextureProps {
  className?: string;
  opacity?: number;
  blendMode?: CSSProperties['mixBlendMode'];
}

/**
 * The dark theme inverts the tile, so its black pixels turn white there.
 */
export function NoiseTexture({ className, opacity = 0.15, blendMode = 'soft-light' }: NoiseTextureProps) {
  return (
    <div
      aria-hidden
      className={cn(
        'pointer-events-none bg-size-[4px_4px] [image-rendering:pixelated] dark:invert',
        className,
      )}
      style={{ backgroundImage: NOISE_TILE, mixBlendMode: blendMode, opacity }}
    />
  );
}

/** Noise that fades in towards the bottom edge of its container. */
export function NoiseFade({ height, className }: { height: number | string; className?: string }) {
  return (
    <div
      aria-hidden
      className={cn('mask-t-from-0% pointer-events-none absolute inset-x-0 bottom-0', className)}
      style={{ height }}
    >
      <NoiseTexture className="absolute inset-0" />
    </div>
  );
}
