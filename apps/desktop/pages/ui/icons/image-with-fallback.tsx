/*
 * Lays a fallback over an image and fades from one to the other once the image has loaded. There
 * is no error handler: a failed image never reports its `src` as loaded, so the fallback simply
 * stays.
 */
import { type ReactNode, useState } from 'react';
import { cn } from '../cn';

interface ImageWithFallbackProps {
  src?: string | null;
  alt?: string;
  /** Shown until the image has loaded, and for good if it fails. */
  fallback: ReactNode;
  className?: string;
  fallbackClassName?: string;
  imageClassName?: string;
}

export function ImageWithFallback({
  src,
  alt = '',
  fallback,
  className,
  fallbackClassName,
  imageClassName,
}: ImageWithFallbackProps) {
  // Holding the loaded URL rather than a flag makes a change of `src` count at once: after "a" has
  // loaded, a render with "b" compares unequal and shows the fallback again. The check on `src`
  // itself is needed because undefined would otherwise equal the initial state.
  const [loadedSrc, setLoadedSrc] = useState<string>();
  const isLoaded = Boolean(src) && loadedSrc === src;

  return (
    <span className={cn('relative inline-flex shrink-0 overflow-hidden', className)}>
      {src && (
        <img
          key={src}
          ref={(image) => {
            // An image that the browser already holds shows before the first paint, without a fade.
            if (image?.complete && image.naturalWidth > 0) setLoadedSrc(src);
          }}
          src={src}
          alt={alt}
          draggable={false}
          className={cn(
            'size-full object-contain transition-opacity duration-200',
            !isLoaded && 'opacity-0',
            imageClassName,
          )}
          onLoad={() => setLoadedSrc(src)}
        />
      )}
      <span
        aria-hidden
        className={cn(
          'absolute inset-0 flex items-center justify-center transition-opacity duration-200',
          isLoaded && 'opacity-0',
          fallbackClassName,
        )}
      >
        {fallback}
      </span>
    </span>
  );
}
