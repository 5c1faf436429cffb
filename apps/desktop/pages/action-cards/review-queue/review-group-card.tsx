/*
 * Draws one review group as a card: a heading, a popover that explains the group, and one item at
 * a time from its list. The stepper turns the group's items into an active one plus the position
 * and callbacks that the navigator takes. The active item's kind picks the view: an action card
 * gets the shared handlers, and a task prompt gets the item alone. Both views are keyed by item
 * id, so a step mounts a new view and state held in the last one is not carried over.
 */
import { Info } from 'lucide-react';
import { useDataStore } from '../../stores/data/data-state';
import { IconButton } from '../../ui/icon-button';
import { Popover, PopoverPanel, PopoverTrigger } from '../../ui/popover';
import type { ActionCardHandlers } from '../card-handlers';
import { InlineActionCard } from '../inline-action-card';
import type { ReviewQueueGroup } from './review-groups';
import { ReviewQueueNavigator } from './review-queue-navigator';
import { TaskAttentionItemView } from './task-attention-item-view';
import { useStepper } from './use-stepper';

function GroupOverview({ overview }: Pick<ReviewQueueGroup, 'overview'>) {
  return (
    <Popover>
      <PopoverTrigger asChild>
        <IconButton size="sm" label="About this review">
          <Info />
        </IconButton>
      </PopoverTrigger>
      <PopoverPanel align="start" className="max-h-96 w-80 overflow-y-auto p-3">
        <dl className="space-y-3">
          {overview.map(({ label, title, body }) => (
            <div key={label}>
              <dt className="font-medium text-2xs text-muted-foreground uppercase tracking-wide">{label}</dt>
              <dd className="wrap-anywhere font-medium">{title}</dd>
              <dd dir="auto" className="wrap-anywhere whitespace-pre-line text-muted-foreground text-xs">
                {body}
              </dd>
            </div>
          ))}
        </dl>
      </PopoverPanel>
    </Popover>
  );
}

export function ReviewGroupCard({
  group,
  handlers,
}: {
  group: ReviewQueueGroup;
  handlers: ActionCardHandlers;
}) {
  // The items are never empty by their type, but the stepper's active entry can be undefined by
  // its own, so the first item fills in. The rest goes to the navigator as it is.
  const { active: item = group.items[0], ...steps } = useStepper(group.items);
  // Without a task the id sought is undefined, no project matches and the name is left out.
  const project = useDataStore(({ projects }) => projects.find(({ id }) => id === group.task?.projectId));
  return (
    <div className="rounded-xl bg-foreground/3 p-3 pt-2">
      <div className="mb-2 flex h-7 items-center gap-1">
        <h3 className="truncate font-medium">{`${group.task ? 'Task' : 'Review'}: "${group.title}"`}</h3>
        {/* Two clients can each have a "December invoice". */}
        {project && (
          <span dir="auto" className="ml-1 max-w-1/3 shrink-0 truncate text-muted-foreground text-xs">
            {project.name}
          </span>
        )}
        <GroupOverview overview={group.overview} />
        <span className="flex-1" />
        <ReviewQueueNavigator noun="review card" {...steps} />
      </div>
      {item.kind === 'action-card' ? (
        <InlineActionCard key={item.id} card={item.card} handlers={handlers} />
      ) : (
        <TaskAttentionItemView key={item.id} item={item} />
      )}
    </div>
  );
}
