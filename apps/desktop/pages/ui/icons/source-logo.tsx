import type { ReactNode } from 'react';
import { cn } from '../cn';
import { ImageWithFallback } from './image-with-fallback';

interface SourceLogoProps {
  logo?: string;
  name: string;
  /** Shown until the logo has loaded, and when there is none. */
  fallbackIcon: ReactNode;
  className?: string;
}

/** The logo of a connected app. */
export function SourceLogo({ logo, name, fallbackIcon, className }: SourceLogoProps) {
  return (
    <ImageWithFallback
      src={logo}
      alt={name}
      fallback={fallbackIcon}
      fallbackClassName="bg-muted"
      className={cn('size-5 rounded-sm ring-1 ring-border/30', className)}
    />
  );
}
