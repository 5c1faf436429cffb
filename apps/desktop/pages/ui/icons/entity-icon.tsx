/*
 * Draws a resolved icon descriptor as an emoji, inline SVG, image or fallback. The branches run
 * from the most specific to the general one, and the last leaves loading and failure to
 * `ImageWithFallback`. Size, ring and background are worked out once at the top, so the branches
 * agree on them.
 */
import type { ComponentType, ReactNode } from 'react';
import { cn } from '../cn';
import { TrustedHtmlInline } from '../trusted-html';
import type { IconDescriptor } from './icon-descriptor';
import { ImageWithFallback } from './image-with-fallback';

const SIZES = {
  xs: { box: 'size-3.5', emoji: 'text-[10px]' },
  sm: { box: 'size-4', emoji: 'text-[11px]' },
  md: { box: 'size-5', emoji: 'text-[13px]' },
};

export interface EntityIconLook {
  size?: keyof typeof SIZES;
  className?: string;
  /** Replaces the size box. */
  containerClassName?: string;
  /** No ring and no muted background. */
  chromeless?: boolean;
  /** No box at all. */
  bare?: boolean;
}

interface EntityIconProps extends EntityIconLook {
  icon: IconDescriptor;
  fallbackIcon: ComponentType<{ className?: string }>;
  /** Replaces the fallback icon. */
  fallback?: ReactNode;
  alt?: string;
}

export function EntityIcon({
  icon,
  size = 'md',
  fallbackIcon: FallbackIcon,
  fallback,
  alt,
  className,
  containerClassName,
  chromeless,
  bare,
}: EntityIconProps) {
  // `containerClassName` takes the place of the size class only; the ring still depends on
  // `chromeless`.
  const box = cn(
    'inline-flex shrink-0 items-center justify-center rounded-sm',
    containerClassName ?? SIZES[size].box,
    !chromeless && 'ring-1 ring-border/30',
  );
  const backdrop = !chromeless && 'bg-muted';

  if (icon.kind === 'emoji') {
    return (
      <span
        title={alt}
        className={cn(!bare && [box, backdrop], SIZES[size].emoji, 'leading-none', className)}
      >
        {icon.value}
      </span>
    );
  }
  // Inline markup can take the surrounding text colour, which an `img` cannot. A file that lacks
  // either `colorable` or `rawSvg` is drawn as an image further down.
  if (icon.kind === 'file' && icon.colorable && icon.rawSvg) {
    return (
      <TrustedHtmlInline
        html={icon.rawSvg}
        source="sanitized-entity-icon-svg"
        title={alt}
        className={cn(bare ? 'inline-flex shrink-0 *:size-3.5' : [box, '*:size-full'], className)}
      />
    );
  }
  // `className` reaches only the fallback icon here; a `fallback` node is returned untouched.
  if (icon.kind === 'fallback' && bare)
    return fallback ?? <FallbackIcon className={cn('size-3.5 shrink-0', className)} />;
  if (icon.kind === 'fallback' && fallback) {
    return (
      <span title={alt} className={cn(box, backdrop, className)}>
        {fallback}
      </span>
    );
  }
  // Two cases arrive here: files drawn as images, and the fallback kind without a `fallback` node,
  // whose undefined `src` leaves the fallback icon showing. The background belongs to the fallback
  // layer, so it fades out with it and does not show through a transparent image.
  return (
    <ImageWithFallback
      src={icon.kind === 'file' ? icon.value : undefined}
      alt={alt}
      className={cn(box, className)}
      fallbackClassName={cn(!fallback && backdrop)}
      fallback={fallback ?? <FallbackIcon className="size-full p-0.5 text-muted-foreground" />}
    />
  );
}
