/*
 * Draws the decorative picture at the top of the referral page from two icons and plain styled
 * spans. It takes no props and is hidden from screen readers, since it says nothing that the page
 * text doesn't.
 */
import { Gift, User } from 'lucide-react';

const FRIEND =
  'flex size-11 items-center justify-center rounded-full bg-card text-muted-foreground shadow-minimal';
/**
 * An empty span with just a top border, which shows as a dashed line.
 */
const LINK = 'w-14 border-foreground/25 border-t border-dashed';

/** Two people with a gift between them. */
export function ReferralIllustration() {
  return (
    <div
      aria-hidden
      className="flex h-36 items-center justify-center gap-2 rounded-lg bg-radial from-accent/20 to-foreground/3"
    >
      <span className={FRIEND}>
        <User className="size-5" />
      </span>
      <span className={LINK} />
      <span className="flex size-18 -rotate-6 items-center justify-center rounded-2xl bg-card shadow-medium">
        <Gift className="size-8 stroke-[1.5]" />
      </span>
      <span className={LINK} />
      <span className={FRIEND}>
        <User className="size-5" />
      </span>
    </div>
  );
}
