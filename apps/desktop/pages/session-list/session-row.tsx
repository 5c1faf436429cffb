/*
 * Draws one row of the session list and reports what happens on it through the list's `events`
 * record. Presses, clicks and keys that belong to something inside the row, such as the rename
 * input or the archive icon, are held back from the list. The row reads the selection from the
 * shared store itself, so a changed selection needs no new props. The context menu wraps the row
 * and starts the same inline rename that the title uses.
 */
import { useDraggable } from '@dnd-kit/core';
import { Archive, Inbox } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, memo, useCallback } from 'react';
import { isSameRow } from '../automations/runs/run-groups';
import { chatActions } from '../chat/chat-actions';
import { isMac } from '../platform/is-mac';
import { getSessionDisplayTitle } from '../stores/session/session-display-title';
import type { SessionListMeta } from '../stores/session/session-list-meta';
import { useSessionStore } from '../stores/session/session-state';
import { sessionStore } from '../stores/session/session-store';
import { cn } from '../ui/cn';
import { ContextMenu, ContextMenuPanel, ContextMenuTrigger } from '../ui/context-menu';
import { isInsideNoDrag, noDrag } from '../ui/drag-sensors';
import { SidebarSelectionBar } from '../ui/sidebar-selection-bar';
import { useInlineRename } from '../ui/use-inline-rename';
import type { RowMark } from './jump-to-unread-pills';
import { useMultiSelection } from './multi-selection-store';
import { SessionAge } from './session-age';
import { SessionConnectionIcon } from './session-connection-icon';
import { SessionRowContextMenu } from './session-row-context-menu';
import { SessionRowStatus } from './session-row-status';
import type { SessionRowEvents } from './use-session-list-keyboard';

interface SessionRowProps {
  session: SessionListMeta;
  mark?: RowMark;
  /**
   * One row at a time should have this set: it gets tabIndex 0 and the others -1, so Tab enters
   * the list once and the arrow keys do the rest.
   */
  isTabStop: boolean;
  canDrag: boolean;
  /**
   * Has to be the same object from render to render, as both `memo` and the ref callback below
   * depend on its identity.
   */
  events: SessionRowEvents;
  onArchive: (...sessionIds: string[]) => void;
  onCreateLabel: (sessionId: string, title: string) => void;
}

/**
 * `memo` compares props by identity. A fresh `events`, `onArchive` or `onCreateLabel` on each
 * render of the list would redraw every drawn row.
 */
export const SessionRow = memo(function SessionRow({
  session,
  mark,
  isTabStop,
  canDrag,
  events,
  onArchive,
  onCreateLabel,
}: SessionRowProps) {
  const { id, isArchived, lastMessageAt } = session;
  const title = getSessionDisplayTitle(session);
  // Compares rows rather than ids, since one row can stand for several runs of an automation. The
  // session store is read without subscribing, so a change there alone doesn't run this selector.
  const isActive = useMultiSelection(({ selected }) =>
    isSameRow(session, useSessionStore.getState().meta.get(selected ?? '')),
  );
  // The hook has to stay on the left of `||`. On the right it would be skipped for an active row,
  // and React needs the same hooks in the same order on every render.
  const isSelected = useMultiSelection(({ selectedIds }) => selectedIds.has(id)) || isActive;
  const rename = useInlineRename({ value: title, onCommit: (name) => sessionStore.rename(id, name) });
  const { listeners, setNodeRef, isDragging } = useDraggable({ id, disabled: !canDrag });
  const archiveLabel = isArchived ? 'Unarchive session' : 'Archive session';

  // React calls a ref callback that has changed with null and then with the element again. Without
  // `useCallback` each render would unregister and register the row, both for dragging and in the
  // list.
  const ref = useCallback(
    (element: HTMLElement | null) => {
      setNodeRef(element);
      events.onElement(element, id);
    },
    [setNodeRef, events, id],
  );

  // Selection happens on mouse down; the click that follows just reports to `events.onClick`.
  // Button 0 is the main one, so a right press (2) leaves the selection as it is and lets the menu
  // open.
  function handleMouseDown(event: MouseEvent): void {
    // With Control, a Mac opens the row's menu.
    const opensMenu = event.button !== 0 || (isMac() && event.ctrlKey);
    if (!opensMenu && !isInsideNoDrag(event.target)) events.onPress(event, id);
  }

  // Stands after `{...listeners}` in the JSX and so replaces the drag library's key handler. That
  // is why the handler is called by hand for Shift+Space.
  function handleKeyDown(event: KeyboardEvent): void {
    // Keys typed in the rename input bubble up to here with the input as target. Without this
    // check an arrow key meant for the text would move the list. During a drag the row's own keys
    // rest as well.
    if (isDragging || event.target !== event.currentTarget) return;
    // Space alone opens the session, so picking a row up takes Shift too.
    if (canDrag && event.shiftKey && event.code === 'Space') listeners?.onKeyDown?.(event);
    else events.onKeyDown(event, id);
  }

  // The tint and `data-selected` follow `isSelected`, while `aria-selected` follows `isActive`:
  // with three sessions selected, three rows are tinted and the active one is announced. `||
  // undefined` removes the attribute altogether, where false would be written out as text.
  return (
    <ContextMenu>
      <ContextMenuTrigger asChild>
        <div
          {...listeners}
          ref={ref}
          id={`item-${id}`}
          role="option"
          tabIndex={isTabStop ? 0 : -1}
          aria-selected={isActive}
          data-testid="session-item"
          data-session-id={id}
          data-selected={isSelected || undefined}
          data-unread={mark}
          className={cn(
            'group focus-ring relative flex h-9 select-none scroll-mt-7 items-center gap-2 rounded-md pr-1 pl-2.5 text-sm ring-inset',
            isSelected
              ? 'bg-foreground/8'
              : 'text-foreground/85 hover:bg-foreground/5 data-[state=open]:bg-foreground/5',
            isDragging && 'opacity-0',
          )}
          onMouseDown={handleMouseDown}
          onClick={(event) => isInsideNoDrag(event.target) || events.onClick(event)}
          onKeyDown={handleKeyDown}
          onFocus={() => events.onFocus(id)}
        >
          <SidebarSelectionBar isSelected={isSelected} />
          {rename.editing ? (
            <input
              dir="auto"
              {...rename.inputProps}
              {...noDrag}
              aria-label="Rename session"
              className="-ml-1 h-6 min-w-0 flex-1 rounded-sm bg-background px-1 outline-none ring-1 ring-ring"
            />
          ) : (
            <span
              dir="auto"
              {...rename.triggerProps}
              className={cn(
                'min-w-0 flex-1 truncate',
                session.hasUnread && 'font-medium text-foreground',
                session.isAsyncOperationOngoing && 'animate-title-pulse',
              )}
            >
              {title}
            </span>
          )}
          <SessionRowStatus sessions={[session]} />
          {session.llmConnection && <SessionConnectionIcon slug={session.llmConnection} />}
          <span className="flex min-w-7 shrink-0 justify-end">
            <span className="pr-1.5 text-muted-foreground text-xs tabular-nums group-hover:hidden group-data-[state=open]:hidden">
              {lastMessageAt ? <SessionAge time={lastMessageAt} /> : null}
            </span>
            {/* For the pointer only: an option may hold no control, and the row's menu has the same command. */}
            <span
              {...noDrag}
              aria-hidden
              title={archiveLabel}
              className="hidden size-6 items-center justify-center rounded-md text-muted-foreground hover:bg-foreground/8 hover:text-foreground group-hover:flex group-data-[state=open]:flex"
              onClick={() => (isArchived ? chatActions.onUnarchiveSession(id) : onArchive(id))}
            >
              {isArchived ? <Inbox className="size-3.5" /> : <Archive className="size-3.5" />}
            </span>
          </span>
        </div>
      </ContextMenuTrigger>
      <ContextMenuPanel onCloseAutoFocus={rename.handleMenuCloseAutoFocus}>
        <SessionRowContextMenu
          session={session}
          onRename={() => rename.startEdit({ fromMenu: true })}
          onArchive={onArchive}
          onCreateLabel={() => onCreateLabel(id, title)}
        />
      </ContextMenuPanel>
    </ContextMenu>
  );
});
