/*
 * Draws a request folded down to one button, with an icon, a heading and a single line of its
 * text. A click hands over to the caller, which swaps in the full view.
 */
import { ChevronUp, type LucideIcon } from 'lucide-react';

interface CollapsedChipProps {
  icon: LucideIcon;
  heading: string;
  /** Goes before the summary in the accessible name. */
  action: string;
  text: string;
  onExpand: () => void;
}

export function CollapsedChip({ icon: Icon, heading, action, text, onExpand }: CollapsedChipProps) {
  // Strips simple Markdown signs and joins the lines. "## Which **branch**?" becomes "Which
  // branch?". The hash signs must go before the line breaks do, as they count only at the start of
  // a line.
  const summary = text
    .replace(/[*`]|^#+/gm, '')
    .replace(/\s+/g, ' ')
    .trim();
  return (
    <button
      type="button"
      aria-label={`${action}: ${summary}`}
      className="input-container focus-ring ml-auto flex max-w-70 items-center gap-2.5 px-3 py-2 text-left"
      onClick={onExpand}
    >
      <Icon className="size-4 shrink-0 text-info-text" />
      <span className="min-w-0">
        {/* For the eye only: the button's name says the same in other words. */}
        <span
          data-heading={heading}
          className="block font-medium text-2xs text-muted-foreground uppercase tracking-wide before:content-[attr(data-heading)]"
        />
        <span className="block truncate text-sm">{summary}</span>
      </span>
      <ChevronUp className="size-3.5 shrink-0 text-muted-foreground" />
    </button>
  );
}
