/*
 * Renders the brief as a card: a header with a one-line summary, and a body with the Markdown
 * description, the notification groups and the caller's own content. `isExpandable` decides the
 * shape: with something to unfold the header is a toggle button, otherwise a plain bar that
 * carries the footer. `isOpen` then drives the body, the paper drawing and the time after which
 * `useIsNewBrief` stops calling the brief new.
 */
import { Bell, ChevronUp } from 'lucide-react';
import { AnimatePresence } from 'motion/react';
import { type ReactNode, useState } from 'react';
import { MarkdownRenderer } from '../../rich-content/markdown/markdown-renderer';
import { cn } from '../../ui/cn';
import { ColorPill } from '../../ui/color-pill';
import { BriefCollapse } from './brief-collapse';
import { renderBriefLink } from './brief-link-button';
import { BriefPaperArt } from './brief-paper-art';
import { FyiGroupRow, type TodoDraftHandler } from './fyi-group-row';
import { briefSummaryLine, countFyis, type HeartbeatBrief } from './heartbeat-brief';
import { useIsNewBrief } from './use-is-new-brief';

const HEADER_STYLE = 'relative flex h-12 w-full items-center gap-2.5 px-4 text-left';

export interface HeartbeatBriefCardProps {
  brief: HeartbeatBrief | null;
  /** Further content for the body. */
  children?: ReactNode;
  /**
   * Takes the place of the arrow while the card is folded. It sits inside the toggle button, so it
   * should hold no controls of its own.
   */
  collapsedAside?: ReactNode;
  /**
   * Ends the body if there is one, and otherwise moves into the header. It is enough to make the
   * card appear without any other content.
   */
  footer?: ReactNode;
  /**
   * Goes into the summary line only; a count above zero does not make the card appear.
   */
  triageCount?: number;
  onReviewItemTodoDraft?: TodoDraftHandler;
}

function Fyis({ brief, onTodoDraft }: { brief: HeartbeatBrief; onTodoDraft?: TodoDraftHandler }) {
  return (
    <div>
      <h3 className="mb-1 flex items-center gap-1.5 font-medium text-muted-foreground text-xs">
        <Bell className="size-3.5" />
        FYIs
        <span className="rounded-full bg-foreground/5 px-1.5 tabular-nums">{countFyis(brief)}</span>
      </h3>
      <div className="-mx-2">
        {brief.fyiSections.map((section) => (
          <FyiGroupRow
            key={section.key}
            section={section}
            workspaceId={brief.workspaceId}
            onTodoDraft={onTodoDraft}
          />
        ))}
      </div>
    </div>
  );
}

/** What the workspace's latest sweep found. */
export function HeartbeatBriefCard({
  brief,
  children,
  collapsedAside,
  footer,
  triageCount = 0,
  onReviewItemTodoDraft,
}: HeartbeatBriefCardProps) {
  const [expanded, setExpanded] = useState(true);
  // Trimmed so that a description of nothing but white space counts as none.
  const description = brief?.description?.trim();
  const hasFyis = countFyis(brief) > 0;
  // `children` is judged by its value, not by its output: an element that renders nothing still
  // makes the card expandable.
  const isExpandable = Boolean(description || hasFyis || children);
  // `expanded` keeps the user's choice even while there is nothing to unfold, so the card comes
  // back in the same state when content arrives.
  const isOpen = isExpandable && expanded;
  // Must stay above the early return, since React needs the same hooks in the same order on each
  // render. It gets `isOpen` rather than `expanded`, so a brief with nothing to unfold does not
  // count as looked at.
  const isNew = useIsNewBrief(brief?.generatedAt ?? null, isOpen);
  if (!isExpandable && !footer) return null;

  // The pill marks a new brief only while the card is folded; the accent border marks it in both
  // states. The live region around the pill stays mounted, so that screen readers can announce
  // "New" when it is inserted.
  const heading = (
    <>
      <span className="font-semibold text-base tracking-tight">Brief</span>
      <span aria-live="polite" className="flex empty:hidden">
        {isNew && !isOpen && (
          <ColorPill color="accent" className="motion-safe:animate-pop-in">
            New
          </ColorPill>
        )}
      </span>
      <span className="min-w-0 flex-1 truncate text-muted-foreground text-sm">
        {briefSummaryLine(brief, triageCount)}
      </span>
      <AnimatePresence initial={false}>{brief && !isOpen && <BriefPaperArt fresh={isNew} />}</AnimatePresence>
    </>
  );

  return (
    <section
      aria-label="Brief"
      className={cn(
        'shrink-0 overflow-hidden rounded-xl border bg-card transition-colors',
        isNew && 'border-accent/50',
      )}
    >
      {isExpandable ? (
        <button
          type="button"
          aria-label={isOpen ? 'Collapse brief' : 'Expand brief'}
          aria-expanded={isOpen}
          className={cn(HEADER_STYLE, 'cursor-pointer rounded-xl -outline-offset-2')}
          onClick={() => setExpanded(!expanded)}
        >
          {heading}
          {isOpen ? (
            <ChevronUp className="size-4 text-muted-foreground" />
          ) : (
            <span className="text-muted-foreground text-xs motion-safe:animate-fade-in">
              {collapsedAside}
            </span>
          )}
        </button>
      ) : (
        <div className={HEADER_STYLE}>
          {heading}
          {footer}
        </div>
      )}
      <BriefCollapse open={isOpen}>
        <div className="flex flex-col gap-3 px-4 pb-3">
          {description && (
            <MarkdownRenderer
              writtenIn="chat"
              className="text-sm [&_h2]:mt-3 [&_h2]:mb-1 [&_h2]:text-sm [&_h2:first-child]:mt-0"
              renderLink={renderBriefLink}
            >
              {description}
            </MarkdownRenderer>
          )}
          {brief && hasFyis && <Fyis brief={brief} onTodoDraft={onReviewItemTodoDraft} />}
          {children}
          {footer && <div className="flex justify-end">{footer}</div>}
        </div>
      </BriefCollapse>
    </section>
  );
}
