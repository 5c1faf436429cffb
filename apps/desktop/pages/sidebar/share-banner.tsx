/*
 * Renders a single button that offers a referral and runs the parent's callback on click; it keeps
 * no state. A height query alone hides it, so it stays mounted in a window under 700px and returns
 * when the window grows. The lift and the icon's wiggle are left out for users who ask for reduced
 * motion.
 */
import { ChevronRight, Gift } from 'lucide-react';

/** Gives way to the session list in a low window; the settings list the same page. */
export function ShareBanner({ onOpenReferrals }: { onOpenReferrals: () => void }) {
  return (
    <div className="px-2 pb-2 [@media(height<700px)]:hidden">
      <button
        type="button"
        className="group focus-ring flex h-10 w-full items-center gap-2 rounded-lg bg-card px-2 text-left shadow-minimal transition-transform duration-200 ease-snappy motion-safe:hover:-translate-y-0.5"
        onClick={onOpenReferrals}
      >
        <span className="flex size-6 shrink-0 items-center justify-center rounded-md bg-accent/10 text-accent">
          <Gift className="size-3.5 motion-safe:group-hover:animate-wiggle" />
        </span>
        <span className="min-w-0 flex-1">
          <span className="block truncate font-medium text-xs">Share Ostral</span>
          <span className="block truncate text-2xs text-muted-foreground">You both get free usage</span>
        </span>
        <ChevronRight className="size-3.5 text-muted-foreground opacity-60" />
      </button>
    </div>
  );
}
