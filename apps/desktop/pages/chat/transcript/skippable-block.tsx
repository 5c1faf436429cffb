import { type ReactNode, useCallback, useState } from 'react';
import { cn } from '../../ui/cn';
import { OutOfViewContext } from './out-of-view-context';

interface SkippableBlockProps {
  /** A live block is laid out wherever the view is. */
  isLive: boolean;
  /** In pixels. It holds the block's place until the block has been laid out once. */
  estimatedHeight: number;
  className?: string;
  children: ReactNode;
}

/** A part of the transcript that the browser lays out only while it is near the view. */
export function SkippableBlock({ isLive, estimatedHeight, className, children }: SkippableBlockProps) {
  const [isSkipped, setSkipped] = useState(!isLive);
  const watch = useCallback((block: HTMLDivElement) => {
    const onChange = (event: Event) => {
      if (event.target === block && 'skipped' in event) setSkipped(event.skipped === true);
    };
    block.addEventListener('contentvisibilityautostatechange', onChange);
    return () => block.removeEventListener('contentvisibilityautostatechange', onChange);
  }, []);
  return (
    <div
      ref={watch}
      className={cn('-mx-2 px-2', !isLive && '[content-visibility:auto]', className)}
      style={{ containIntrinsicHeight: `auto ${estimatedHeight}px` }}
    >
      <OutOfViewContext value={isSkipped && !isLive}>{children}</OutOfViewContext>
    </div>
  );
}
