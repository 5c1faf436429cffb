/*
 * A toggle with an icon, a label, a count and a chevron that turns by 90 degrees when open. It
 * holds no state: the parent owns `expanded`, changes it in `onToggle` and draws the content that
 * the button shows or hides.
 */
import { ChevronRight, type LucideIcon } from 'lucide-react';
import { cn } from '../../ui/cn';
import { CountPill } from './count-pill';

interface DisclosureButtonProps {
  icon: LucideIcon;
  label: string;
  count: number;
  expanded: boolean;
  onToggle: () => void;
}

/** The quiet header of what a list keeps out of the way. */
export function DisclosureButton({ icon: Icon, label, count, expanded, onToggle }: DisclosureButtonProps) {
  return (
    <button
      type="button"
      aria-expanded={expanded}
      className="focus-ring -ml-9 flex h-8 w-[calc(100%+2.5rem)] items-center gap-2 rounded-lg px-2.5 text-muted-foreground transition-colors hover:bg-foreground/4 hover:text-foreground"
      onClick={onToggle}
    >
      <Icon className="mr-1 size-3.5" />
      {label}
      <CountPill count={count} />
      <ChevronRight className={cn('size-3.5 transition-transform', expanded && 'rotate-90')} />
    </button>
  );
}
