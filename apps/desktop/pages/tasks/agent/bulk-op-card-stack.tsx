/*
 * Shows the staged ops as cards, where the user can edit, cancel or apply each kind separately. A
 * card works with indices into `staging.ops`: edits, focus and removal go to `taskStaging` under
 * these indices, and the result comes back through the `staging` prop. After rendering, the stack
 * measures the focused card and shifts itself to bring that card's middle level with the anchor,
 * so a change of focus moves the whole stack.
 */
import { Check, Trash2, X } from 'lucide-react';
import { type MouseEvent, useLayoutEffect, useRef, useState } from 'react';
import { useDataStore } from '../../stores/data/data-state';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { IconButton } from '../../ui/icon-button';
import { useElementSize } from '../../ui/use-element-size';
import { useNow } from '../../ui/use-now';
import { applyStagedGroup } from '../staging/apply-staged-group';
import { groupOpsByKind, isEmptyOp, type OpGroup } from '../staging/staged-ops';
import { type TaskStaging, taskStaging } from '../staging/task-staging-store';
import { NewTaskRow, TargetingOpRow } from './bulk-op-row';
import { groupTitle, KIND_ICONS } from './op-wording';

interface StackProps {
  workspaceId: string;
  staging: TaskStaging;
}

function BulkOpCard({ workspaceId, staging, group: { kind, opIndices } }: StackProps & { group: OpGroup }) {
  const projects = useDataStore((state) => state.projects);
  // What it plans for "Tomorrow" is for "Today" after midnight.
  useNow();
  // The index is paired with the op before filtering, since afterwards the position would be
  // another. In [schedule, create, schedule] the schedule card has the indices 0 and 2, and its
  // second row must edit op 2, not op 1.
  const entries = [...staging.ops.entries()].filter(([index]) => opIndices.includes(index));
  const ops = entries.map(([, op]) => op);
  // A card that holds all the ops is the whole plan, so it takes the suggestion's own title and
  // subtitle. Otherwise each card is titled from its own ops.
  const isOnlyCard = ops.length === staging.ops.length;
  const isFocused = opIndices.includes(staging.focusedOpIndex);
  const title = isOnlyCard ? staging.suggestion.title : groupTitle(ops, projects);
  const Icon = KIND_ICONS[kind];
  // Apply creates the tasks of every op in the group, so the card shows them all.
  const newTasks = entries.flatMap(([opIndex, op]) =>
    op.kind === 'create' ? op.newTasks.map((task) => ({ task, opIndex })) : [],
  );
  // Any op of the group may have the focus, and then nothing is set. Otherwise the lowest index
  // gets it: 0 for a group of 0 and 2.
  const focus = () => isFocused || taskStaging.setFocusedOp(Math.min(...opIndices));

  // Focusing moves the stack, which must not pull a control, or its popover, from under the pointer.
  function handleClick({ target, currentTarget }: MouseEvent): void {
    // React passes clicks in a portal up through the component tree, though its elements lie
    // elsewhere in the page. `contains` leaves those out, and `closest` leaves out the card's own
    // controls.
    if (target instanceof Element && currentTarget.contains(target) && !target.closest('button, input'))
      focus();
  }

  // The keyup of Tab fires on the element that has just received the focus, so tabbing into a card
  // focuses the card as well. Apply is disabled only when every op of the group is empty; one with
  // content is enough.
  return (
    <fieldset
      aria-label={title}
      className={cn(
        'flex min-w-0 animate-fade-in flex-col gap-2.5 rounded-xl bg-popover-solid p-3 shadow-medium max-lg:flex-1 max-lg:basis-52',
        isFocused
          ? 'ring-2 ring-accent/50'
          : 'full-ink *:opacity-70 *:transition-opacity hover:*:opacity-100',
      )}
      aria-current={isFocused}
      onClick={handleClick}
      onKeyUp={({ key }) => key === 'Tab' && focus()}
    >
      <div className="flex items-start gap-2">
        <Icon className="size-6 shrink-0 rounded-full bg-muted p-1.25 text-muted-foreground" />
        <div className="min-w-0 flex-1 pt-0.5">
          <p dir="auto" className="wrap-anywhere line-clamp-3 font-medium">
            {title}
          </p>
          {isOnlyCard && (
            <p dir="auto" className="line-clamp-2 text-muted-foreground text-xs">
              {staging.suggestion.subtitle}
            </p>
          )}
        </div>
        <IconButton size="sm" label="Cancel this change" onClick={() => taskStaging.removeOpGroup(opIndices)}>
          <X />
        </IconButton>
      </div>
      {entries.map(
        ([index, op]) => op.kind !== 'create' && <TargetingOpRow key={index} op={op} opIndex={index} />,
      )}
      {kind === 'create' && (
        <div className="flex flex-col gap-1">
          {newTasks.length === 0 && <p className="text-muted-foreground">All tasks removed.</p>}
          {newTasks.map((row, index) => (
            <NewTaskRow key={row.task.clientId} {...row} number={index + 1} />
          ))}
        </div>
      )}
      <Button
        size="xs"
        variant={kind === 'delete' ? 'destructive' : 'default'}
        disabled={ops.every(isEmptyOp)}
        className="mt-auto self-end"
        onClick={() => applyStagedGroup(workspaceId, opIndices)}
      >
        {kind === 'delete' ? <Trash2 /> : <Check />}
        {kind === 'delete' ? 'Delete' : 'Apply'}
      </Button>
    </fieldset>
  );
}

/**
 * One card for each kind of staged op. The focused one is level with `anchor` (a CSS length) if the window allows.
 * A narrow window has no room beside the list, so there the cards lie below it.
 */
export function BulkOpCardStack({ anchor, ...card }: StackProps & { anchor: string }) {
  const [ref, { height }] = useElementSize();
  const cards = useRef<HTMLDivElement>(null);
  const [focusedMiddle, setFocusedMiddle] = useState(0);

  // Without a dependency list this runs after each render, because edits can change the height of
  // a card. `offsetTop` counts from the fixed section, so moving the section leaves the measure as
  // it was, and setting an equal number ends the cycle.
  useLayoutEffect(() => {
    // Only direct children are searched, so an `aria-current` inside a card is not taken for the
    // focused card.
    const focused = cards.current?.querySelector<HTMLElement>(':scope > [aria-current=true]');
    if (focused) setFocusedMiddle(focused.offsetTop + focused.offsetHeight / 2);
  });

  // With the anchor at 400px and a middle of 150, `top` is 250px. If the window is 800px high and
  // the stack 600px, it is held at 200px to keep the end in view. The lower bound of 3rem wins
  // when the two bounds conflict.
  return (
    <section
      ref={ref}
      aria-label="Bulk operation cards"
      className={cn(
        'fixed z-panel overflow-y-auto p-3 duration-220 ease-[cubic-bezier(0.16,1,0.3,1)] motion-safe:transition-[top] motion-reduce:transition-none',
        'lg:scrollbar-hide lg:right-17 lg:max-h-[calc(100vh-3.5rem)] lg:w-86',
        'max-lg:top-auto! max-lg:right-[anchor(--tasks-page_right,0px)] max-lg:bottom-0 max-lg:left-[anchor(--tasks-page_left,0px)] max-lg:h-42 max-lg:border-t',
      )}
      style={{ top: `clamp(3rem, ${anchor} - ${focusedMiddle}px, 100vh - ${height ?? 0}px)` }}
    >
      <div ref={cards} className="flex gap-2 max-lg:flex-wrap lg:flex-col">
        {groupOpsByKind(card.staging.ops).map((group) => (
          <BulkOpCard key={group.kind} {...card} group={group} />
        ))}
      </div>
    </section>
  );
}
