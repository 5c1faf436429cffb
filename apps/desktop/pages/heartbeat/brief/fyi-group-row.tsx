/*
 * Shows one group of notifications as a foldable row, with a preview of titles while folded, a
 * button that dismisses them all, and the single items when open. Single and bulk dismissals both
 * run through `send`, which keeps the command in flight in `request`; the clearing and busy flags
 * are derived from it. The row removes nothing itself and shows whatever `section` holds.
 */
import type { ReviewItem, ReviewItemCommand } from '@ostral/core/tasks/review-item';
import { useState } from 'react';
import { ipcDataOrThrow } from '../../bridge-client/requests';
import { mutateResource } from '../../stores/data/data-store';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { toastFailure } from '../../ui/toast-failure';
import { BriefCollapse } from './brief-collapse';
import { type FyiSection, integrationOf } from './heartbeat-brief';
import { ReviewItemIcon, ReviewItemRow } from './review-item-row';

const PREVIEW_COUNT = 2;

/**
 * Called only after the item has been dismissed successfully.
 */
export type TodoDraftHandler = (title: string, item: ReviewItem) => void;

/**
 * When the group is open the preview turns transparent and is hidden from assistive technology,
 * but it keeps its place, so the header does not shift.
 */
function FyiGroupPreview({ expanded, items }: { expanded: boolean; items: readonly ReviewItem[] }) {
  const titles = items.slice(0, PREVIEW_COUNT).map(({ title }) => title);
  // With five items, two titles are shown and this is 3, read as "+3 more". With two or fewer it
  // is 0 and the count is left out.
  const overflowCount = items.length - titles.length;
  return (
    <span
      aria-hidden={expanded}
      className={cn(
        'flex min-w-0 flex-1 gap-1.5 text-muted-foreground transition-opacity',
        expanded && 'opacity-0',
      )}
    >
      <span className="truncate">· {titles.join(' · ')}</span>
      {overflowCount > 0 && <span className="shrink-0">+{overflowCount} more</span>}
    </span>
  );
}

interface FyiGroupRowProps {
  section: FyiSection;
  workspaceId: string;
  onTodoDraft?: TodoDraftHandler;
}

export function FyiGroupRow({
  section: { name, items, integrations },
  workspaceId,
  onTodoDraft,
}: FyiGroupRowProps) {
  const [expanded, setExpanded] = useState(false);
  const [request, setRequest] = useState<ReviewItemCommand>();
  const isClearing = request?.action === 'dismiss-bulk';
  // Marks just the row whose own dismissal is running. A bulk dismissal marks all rows through
  // `isClearing` instead.
  const busyId = request?.action === 'dismiss' ? request.id : undefined;

  /** One request at a time. The items leave with the refetch that follows it. */
  async function send(command: ReviewItemCommand, onDismissed?: () => void): Promise<void> {
    // A single dismissal leaves the buttons of the other rows enabled, so this check is what drops
    // their clicks in the meantime.
    if (request) return;
    setRequest(command);
    try {
      ipcDataOrThrow(await mutateResource('reviewItems', 'run', command));
      onDismissed?.();
    } catch (error) {
      toastFailure('Could not dismiss', error);
    } finally {
      // Runs after success and failure alike; without it, one failed request would leave the group
      // blocked.
      setRequest(undefined);
    }
  }
  const dismiss = ({ id }: ReviewItem, onDismissed?: () => void) =>
    void send({ action: 'dismiss', workspaceId, id }, onDismissed);

  return (
    <div>
      <div className="flex items-center rounded-md pr-1 hover:bg-foreground/3">
        <button
          type="button"
          aria-expanded={expanded}
          className="flex h-8 min-w-0 flex-1 cursor-pointer items-center gap-1.5 rounded-md px-2 text-left text-sm"
          onClick={() => setExpanded(!expanded)}
        >
          <ReviewItemIcon integration={items[0] && integrationOf(items[0], integrations)} />
          <span className="text-muted-foreground tabular-nums">{items.length}</span>
          <span className="shrink-0 font-medium">{name}</span>
          <FyiGroupPreview expanded={expanded} items={items} />
        </button>
        <Button
          variant="ghost"
          size="xs"
          className="text-muted-foreground"
          aria-label={`Dismiss all ${name} notifications`}
          disabled={request !== undefined}
          onClick={() => void send({ action: 'dismiss-bulk', workspaceId, ids: items.map(({ id }) => id) })}
        >
          {isClearing ? 'Clearing…' : 'Clear all'}
        </Button>
      </div>
      <BriefCollapse open={expanded}>
        <ul>
          {items.map((item) => (
            <ReviewItemRow
              key={item.id}
              item={item}
              integration={integrationOf(item, integrations)}
              busy={isClearing || busyId === item.id}
              onDismiss={() => dismiss(item)}
              onTurnIntoTodo={onTodoDraft && (() => dismiss(item, () => onTodoDraft(item.title, item)))}
            />
          ))}
        </ul>
      </BriefCollapse>
    </div>
  );
}
