/*
 * Holds the parts that the research cards share: a titled section whose rows fold, and a link and
 * an image that cope with a missing address. ResultList owns the one expanded flag, which sets how
 * many rows are drawn, and the button in its header flips it. The cards build their rows
 * beforehand, with ResultLink and ResultImage inside them.
 */
import { ArrowUpRight, type LucideIcon } from 'lucide-react';
import { type ComponentProps, type ReactNode, useState } from 'react';
import { usePlatformActionsContext } from '../../../platform/platform-actions';
import { Button } from '../../../ui/button';

const COLLAPSED_ROWS = 3;

interface ResultListFooterProps {
  hiddenCount: number;
  expanded: boolean;
  itemLabel: string;
  onToggle: () => void;
}

/**
 * hiddenCount is the number of rows beyond the fold, whether they are shown now or not, so the
 * button stays to fold the list again. Four rows give 1; three or fewer give 0 or less, and no
 * button.
 */
function ResultListFooter({ hiddenCount, expanded, itemLabel, onToggle }: ResultListFooterProps) {
  if (hiddenCount <= 0) return null;
  const count = hiddenCount.toLocaleString();
  return (
    <Button
      size="xs"
      variant="ghost"
      data-fiber-more-button="true"
      data-fiber-expanded={expanded}
      aria-expanded={expanded}
      aria-label={expanded ? `Collapse ${itemLabel}` : `Show ${count} more ${itemLabel}`}
      onClick={onToggle}
      className="-mr-2"
    >
      {!expanded && <span className="font-normal text-muted-foreground">+{count} more </span>}
      {expanded ? 'Show fewer' : 'View more'}
    </Button>
  );
}

/**
 * The rows take the place of children. Other section attributes, such as the data attributes of a
 * card, pass through to the section.
 */
interface ResultListProps extends Omit<ComponentProps<'section'>, 'children'> {
  icon: LucideIcon;
  title: string;
  subtitle?: string;
  itemLabel: string;
  rows: ReactNode[];
}

/** The first few rows, and the rest on request. */
export function ResultList({ icon: Icon, title, subtitle, itemLabel, rows, ...props }: ResultListProps) {
  const [expanded, setExpanded] = useState(false);
  return (
    <section {...props}>
      <header className="flex h-10 items-center gap-2 border-b px-4 text-xs">
        <Icon className="size-5 shrink-0 p-0.5 text-muted-foreground" />
        <h3 className="shrink-0 font-medium">{title}</h3>
        <span className="flex-1 truncate text-muted-foreground">{subtitle}</span>
        <ResultListFooter
          hiddenCount={rows.length - COLLAPSED_ROWS}
          expanded={expanded}
          itemLabel={itemLabel}
          onToggle={() => setExpanded(!expanded)}
        />
      </header>
      <ul className="flex flex-col gap-4 p-4">
        {(expanded ? rows : rows.slice(0, COLLAPSED_ROWS)).map((row, position) => (
          // A reply's rows have no ids and never move.
          <li key={position} className="flex items-center gap-3">
            {row}
          </li>
        ))}
      </ul>
    </section>
  );
}

export function ResultLink({ url, children }: { url: string | undefined; children: string }) {
  const { onOpenUrl } = usePlatformActionsContext();
  if (!url) return null;
  return (
    <Button asChild size="xs" variant="outline">
      <a
        href={url}
        target="_blank"
        rel="noopener noreferrer"
        onClick={(event) => {
          // Stops the anchor's own navigation, so that a click opens the address through the
          // platform action alone.
          event.preventDefault();
          onOpenUrl?.(url);
        }}
      >
        {children}
        <ArrowUpRight />
      </a>
    </Button>
  );
}

/** Gives way to the fallback for good once it fails to load. */
export function ResultImage({ fallback, alt, ...props }: ComponentProps<'img'> & { fallback?: ReactNode }) {
  const [failed, setFailed] = useState(false);
  // An empty src counts as missing. Without a fallback nothing is drawn.
  if (!props.src || failed) return fallback;
  // The props are spread last, so an onError among them would replace the handler that brings in
  // the fallback.
  return (
    <img alt={alt} loading="lazy" referrerPolicy="no-referrer" onError={() => setFailed(true)} {...props} />
  );
}
