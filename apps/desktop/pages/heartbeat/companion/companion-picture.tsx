import type { ComponentProps } from 'react';
import { cn } from '../../ui/cn';
import { resolveCompanionSprite, type SpriteVisual } from './companion-sprites';

const PICTURE_OF = { idle_1: 'idle1', idle_2: 'idle2', running: 'running', unread: 'unread' } as const;

interface CompanionPictureProps extends Omit<ComponentProps<'img'>, 'src'> {
  spriteId: string | null | undefined;
  visual?: SpriteVisual;
}

/** The companion, fitted into the box that `className` gives it. Decorative unless it is given an `alt`. */
export function CompanionPicture({
  spriteId,
  visual = 'idle_1',
  alt = '',
  className,
  ...image
}: CompanionPictureProps) {
  return (
    <img
      src={resolveCompanionSprite(spriteId)[PICTURE_OF[visual]]}
      alt={alt}
      draggable={false}
      className={cn('shrink-0 select-none object-contain [image-rendering:pixelated]', className)}
      {...image}
    />
  );
}
