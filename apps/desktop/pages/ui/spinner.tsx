import type { ComponentProps } from 'react';
import { cn } from './cn';

/** A wave that runs from the bottom-left cube to the top-right one. */
const CUBES = [0.2, 0.3, 0.4, 0.1, 0.2, 0.3, 0, 0.1, 0.2].map((delay, cell) => ({ delay, cell }));

/** Takes the size and colour of the text around it. */
export function Spinner({ className, ...props }: ComponentProps<'output'>) {
  return (
    <output
      aria-label="Loading"
      aria-live="polite"
      className={cn('inline-grid size-[1em] shrink-0 grid-cols-3 gap-[0.08em]', className)}
      {...props}
    >
      {CUBES.map(({ delay, cell }) => (
        <span
          key={cell}
          className="scale-50 animate-spinner-cube bg-current"
          style={{ animationDelay: `${delay}s` }}
        />
      ))}
    </output>
  );
}
