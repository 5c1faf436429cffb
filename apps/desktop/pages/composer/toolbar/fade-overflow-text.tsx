/*
 * Shows one line of text and fades its right edge when it does not fit.
 */
import { cn } from '../../ui/cn';
import { useIsOverflowing } from '../use-is-overflowing';

export function FadeOverflowText({
  children,
  fadeWidth = 24,
  className,
}: {
  children: string;
  fadeWidth?: number;
  className?: string;
}) {
  const [ref, isOverflowing] = useIsOverflowing();
  // With a fadeWidth of 20 in a box 140 pixels wide, the text is solid up to 120 and then fades
  // out. Text that fits gets no mask, or its last letters would be dimmed.
  const maskImage = isOverflowing
    ? `linear-gradient(to right, black calc(100% - ${fadeWidth}px), transparent)`
    : undefined;
  // The text is the key, so new text mounts a new element and the ref is attached again.
  return (
    <span
      key={children}
      ref={ref}
      className={cn('min-w-0 overflow-hidden whitespace-nowrap', className)}
      style={{ maskImage }}
    >
      {children}
    </span>
  );
}
