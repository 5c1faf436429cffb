import type { ComponentProps, ReactNode } from 'react';
import { cn } from '../ui/cn';

/** Labelled values in two columns. */
export function FactList({ className, ...props }: ComponentProps<'dl'>) {
  return (
    <dl className={cn('grid grid-cols-[7rem_minmax(0,1fr)] gap-x-4 gap-y-3 text-sm', className)} {...props} />
  );
}

export function Fact({ label, children }: { label: string; children: ReactNode }) {
  return (
    <>
      <dt className="text-muted-foreground">{label}</dt>
      <dd className="wrap-anywhere flex select-text flex-col gap-1">{children}</dd>
    </>
  );
}

/** Shows nothing for an empty list. */
export function ListFact({ label, lines = [] }: { label: string; lines?: readonly string[] }) {
  if (lines.length === 0) return null;
  return (
    <Fact label={label}>
      <ul
        className={cn('flex flex-col gap-1', lines.length > 1 && 'list-disc pl-4 marker:text-foreground/30')}
      >
        {[...new Set(lines)].map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
    </Fact>
  );
}

export function Mono({ className, ...props }: ComponentProps<'span'>) {
  return (
    <span
      className={cn('wrap-anywhere font-mono text-muted-foreground text-xs leading-5', className)}
      {...props}
    />
  );
}

/** A list that scrolls, also from the keyboard. */
export function ScrollingList({ className, ...props }: ComponentProps<'ul'>) {
  // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling box must be reachable to be scrolled by key
  return <ul tabIndex={0} className={cn('focus-ring overflow-y-auto', className)} {...props} />;
}

/** Preformatted text that scrolls, also from the keyboard. */
export function OutputBox({ className, ...props }: ComponentProps<'pre'>) {
  return (
    <pre
      // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling box must be reachable to be scrolled by key
      tabIndex={0}
      className={cn(
        'focus-ring wrap-anywhere max-h-52 select-text overflow-y-auto whitespace-pre-wrap rounded-lg bg-foreground/4 p-2.5 font-mono text-xs',
        className,
      )}
      {...props}
    />
  );
}
