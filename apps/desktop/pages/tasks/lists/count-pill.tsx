/*
 * A small rounded badge around an animated count. `children` can replace what is shown, while
 * `count` stays the value that `AnimatedCount` follows.
 */
import type { ReactNode } from 'react';
import { AnimatedCount } from '../../ui/animated-count';

export function CountPill({ count, children = count }: { count: number; children?: ReactNode }) {
  return (
    <AnimatedCount
      value={count}
      className="inline-flex min-w-5 shrink-0 items-center justify-center gap-1 rounded-full bg-muted px-1.5 py-0.5 font-medium text-2xs text-muted-foreground tabular-nums [&_svg]:size-3"
    >
      {children}
    </AnimatedCount>
  );
}
