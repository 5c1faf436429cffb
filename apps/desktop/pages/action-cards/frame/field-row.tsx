import type { ReactNode } from 'react';

/** One labelled line of a card's pinned header. */
export function FieldRow({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="flex min-h-8 items-center gap-1 border-b px-3 focus-within:bg-foreground/2">
      <span className="w-10 shrink-0 text-muted-foreground">{label}</span>
      {children}
    </div>
  );
}
