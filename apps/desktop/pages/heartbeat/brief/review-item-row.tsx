import type { IntegrationListItem } from '@ostral/core/integrations/integration';
import type { ReviewItem } from '@ostral/core/tasks/review-item';
import { Inbox } from 'lucide-react';
import { useState } from 'react';
import { MarkdownRenderer } from '../../rich-content/markdown/markdown-renderer';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { AppSourceIcon } from '../../ui/icons/app-source-icon';
import { PastDay } from '../../ui/past-day';
import { BriefCollapse } from './brief-collapse';
import { BriefLinkButton, renderBriefLink } from './brief-link-button';

export function ReviewItemIcon({ integration }: { integration: IntegrationListItem | undefined }) {
  // The fallback for an item whose account belongs to none of the listed apps, and for a group
  // header without a first item.
  if (!integration) return <Inbox className="size-3.5 shrink-0 text-muted-foreground" />;
  // The icon expects the integration's type under the name `kind`, so it is added beside the
  // spread fields.
  return <AppSourceIcon app={{ ...integration, kind: integration.type }} size="xs" chromeless />;
}

interface ReviewItemRowProps {
  item: ReviewItem;
  integration: IntegrationListItem | undefined;
  /**
   * Dims the row and disables its action buttons. The title can still be folded and unfolded.
   */
  busy: boolean;
  onDismiss(): void;
  onTurnIntoTodo?: () => void;
}

/**
 * The Slack text is shown as plain text with its line breaks kept, not run through the Markdown
 * renderer. The author prefix and the permalink are each left out when their value is missing.
 */
function ReviewItemDetails({ item: { body, slackDetails } }: { item: ReviewItem }) {
  return (
    <div className="flex select-text flex-col gap-2 pt-0.5 pr-2 pb-2 pl-14 text-sm">
      <MarkdownRenderer writtenIn="chat" renderLink={renderBriefLink}>
        {body}
      </MarkdownRenderer>
      {slackDetails && (
        <blockquote dir="auto" className="whitespace-pre-wrap border-l-2 pl-2 text-muted-foreground">
          {slackDetails.authorDisplayName && `${slackDetails.authorDisplayName}: `}
          {slackDetails.text}
        </blockquote>
      )}
      {slackDetails?.permalink && (
        <span>
          <BriefLinkButton url={slackDetails.permalink}>Open in Slack</BriefLinkButton>
        </span>
      )}
    </div>
  );
}

export function ReviewItemRow({ item, integration, busy, onDismiss, onTurnIntoTodo }: ReviewItemRowProps) {
  // Each row has its own state, so several can be open at once. Folding the whole group unmounts
  // the rows when its animation ends, and they start closed again the next time.
  const [expanded, setExpanded] = useState(false);
  // The tooltip is given only while the title may be cut off; once open, the full text wraps. The
  // action buttons are hidden by opacity rather than left out, so the keyboard can still reach
  // them, and focus makes them visible.
  return (
    <li className={cn('rounded-md', expanded && 'bg-foreground/3', busy && 'opacity-60')}>
      <div className="group/item flex min-h-8 items-start gap-2 rounded-md pr-1 pl-7 hover:bg-foreground/3">
        <span className="my-1.5 flex size-5 shrink-0 items-center justify-center rounded-[5px] bg-foreground/5">
          <ReviewItemIcon integration={integration} />
        </span>
        <button
          type="button"
          dir="auto"
          aria-expanded={expanded}
          title={expanded ? undefined : item.title}
          className={cn(
            'min-h-8 min-w-0 flex-1 cursor-pointer rounded-md py-1.5 text-start text-sm',
            expanded ? 'wrap-break-word' : 'truncate',
          )}
          onClick={() => setExpanded(!expanded)}
        >
          {item.title}
        </button>
        <span className="flex h-8 shrink-0 items-center empty:hidden">
          <PastDay event="Found" time={item.createdAt} />
        </span>
        <span className="flex h-8 shrink-0 items-center opacity-0 transition-opacity focus-within:opacity-100 group-hover/item:opacity-100">
          {onTurnIntoTodo && (
            <Button variant="ghost" size="xs" disabled={busy} onClick={onTurnIntoTodo}>
              Add todo
            </Button>
          )}
          <Button
            variant="ghost"
            size="xs"
            aria-label={`Dismiss ${item.title}`}
            disabled={busy}
            onClick={onDismiss}
          >
            Dismiss
          </Button>
        </span>
      </div>
      <BriefCollapse open={expanded}>
        <ReviewItemDetails item={item} />
      </BriefCollapse>
    </li>
  );
}
