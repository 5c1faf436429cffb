import { ChevronRight, Gift } from 'lucide-react';

export function ShareBanner({ onOpenReferrals }: { onOpenReferrals: () => void }) {
  return (
    // The slot has room for the hover height, so that growing moves nothing above it.
    <div className="flex h-15.5 shrink-0 items-end px-2">
      <button
        type="button"
        className="group focus-ring flex h-13 w-full items-start rounded-t-xl border border-b-0 bg-card px-2.5 pt-2 text-left transition-[height] duration-200 ease-snappy motion-safe:hover:h-15.5"
        onClick={onOpenReferrals}
      >
        <span className="flex w-full items-center gap-2.5">
          <span className="flex size-8 shrink-0 items-center justify-center rounded-lg bg-accent/10 text-accent">
            <Gift className="size-4 motion-safe:group-hover:animate-wiggle" />
          </span>
          <span className="min-w-0 flex-1">
            <span className="block truncate font-medium text-sm">Share Ostral</span>
            <span className="block truncate text-muted-foreground text-xs">You both get free usage</span>
          </span>
          <ChevronRight className="size-3.5 text-muted-foreground" />
        </span>
      </button>
    </div>
  );
}
