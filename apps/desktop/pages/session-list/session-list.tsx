/*
 * Puts the session list together: it groups the items by label, pages the groups, and hands the
 * rows that remain visible to the keyboard handling. Without groups the same rows are rendered as
 * one flat list. Marks for waiting and unread sessions are worked out once here and then serve the
 * rows, the buttons for older sessions and the pills. Collapsed groups are stored per workspace,
 * and the selection is read from its own store.
 */
import { MessagesSquare, Tag } from 'lucide-react';
import { useMemo, useRef } from 'react';
import { useWhichNeedUser } from '../action-cards/use-which-need-user';
import { chatActions } from '../chat/chat-actions';
import { useCreateLabelDialog } from '../chat/menus/use-create-label-dialog';
import { storageKeys } from '../storage/storage-keys';
import { useStoredList } from '../storage/use-stored-list';
import { useLabels } from '../stores/data/data-hooks';
import type { SessionListMeta } from '../stores/session/session-list-meta';
import {
  groupSessionsByLabel,
  type SessionGroupBy,
  type SessionGroups,
} from '../stores/session/session-order';
import { sessionStore } from '../stores/session/session-store';
import { useActiveWorkspaceId } from '../stores/workspace/workspace-state';
import { getNamedIcon } from '../ui/icons/named-icons';
import { ScrollPane } from '../ui/scroll-pane';
import { useStableCallback } from '../ui/use-stable-callback';
import { DragToLabel } from './drag-to-label';
import { JumpToUnreadPills, ROW_MARKS, type RowMark } from './jump-to-unread-pills';
import { idsChosenWith } from './multi-selection';
import { useMultiSelection } from './multi-selection-store';
import type { SessionFilter } from './session-filter';
import { SessionGroup, UNLABELED_GROUP } from './session-group';
import { SessionListEmptyState } from './session-list-empty-state';
import { SessionRow } from './session-row';
import { SessionRowStatus } from './session-row-status';
import { SessionRows } from './session-rows';
import { useSessionListKeyboard } from './use-session-list-keyboard';
import { useSessionListPaging } from './use-session-list-paging';

interface SessionListProps {
  /** Filtered, and in display order. */
  items: readonly SessionListMeta[];
  currentFilter: SessionFilter;
  groupBy: SessionGroupBy;
  /** Must keep its identity, or every row renders with the list. */
  onArchive: (...sessionIds: string[]) => void;
  onFocusChatInput: () => void;
}

/**
 * Turns the grouping into props for `SessionGroup`, with the sessions beside them for paging.
 */
function toSections({ unlabeled, orderedGroups }: SessionGroups) {
  const labelled = orderedGroups.map(({ config, sessions }) => ({
    groupKey: config.id,
    label: config.name,
    icon: getNamedIcon(config.icon, Tag),
    sessions,
    // A session started from a group's header gets that group's label.
    onCreateSession: () => void sessionStore.openNewChat({ label: config.id }),
  }));
  // Has no `onCreateSession`, so this header shows no button for a new session.
  const own = {
    groupKey: UNLABELED_GROUP,
    label: 'Your sessions',
    icon: MessagesSquare,
    sessions: unlabeled,
  };
  // The unlabeled group comes first and is dropped when empty, so it never stands as a bare
  // header.
  return unlabeled.length > 0 ? [own, ...labelled] : labelled;
}

export function SessionList({
  items,
  currentFilter,
  groupBy,
  onArchive,
  onFocusChatInput,
}: SessionListProps) {
  const workspaceId = useActiveWorkspaceId();
  const { labels } = useLabels();
  const viewportRef = useRef<HTMLDivElement>(null);
  // Holds the keys of closed groups only, so a group that was never touched starts open.
  const [collapsed, updateCollapsed] = useStoredList(storageKeys.collapsedSessionGroups, workspaceId);

  // Undefined stands for a flat list. Dragging is switched off then, as there are no groups to
  // drop a row on.
  const sections = useMemo(() => {
    const groups = groupSessionsByLabel(items, labels, groupBy);
    return groups ? toSections(groups) : undefined;
  }, [items, labels, groupBy]);
  const { pagedGroups, showOlder } = useSessionListPaging(sections);
  // The keys pass over the rows of a collapsed group.
  const shownItems = useMemo(
    () =>
      pagedGroups?.flatMap(({ groupKey, sessions }) => (collapsed.includes(groupKey) ? [] : sessions)) ??
      items,
    [pagedGroups, collapsed, items],
  );
  // `activeId` names the one row that Tab stops at. That row also stays pinned in `renderRows`,
  // because the focus needs an element to go to.
  const { zoneRef, rowEvents, activeId } = useSessionListKeyboard(shownItems, onFocusChatInput);

  // The answers line up with `items` by index, so the loop below has to walk the same array.
  const needUser = useWhichNeedUser(items);
  // A session that both waits and is unread is marked as waiting. Sessions without a mark have no
  // entry, and `isPinned` and the pills' key depend on that.
  const marks = new Map<string, RowMark>();
  for (const [index, { id, hasUnread }] of items.entries())
    if (needUser[index] || hasUnread) marks.set(id, needUser[index] ? 'waiting' : 'unread');

  const { openCreateLabelDialog, createLabelDialog } = useCreateLabelDialog({
    workspaceId,
    onLabelChange(sessionId, label) {
      // Reads the selection when the label is chosen, so the list needn't subscribe to it. A
      // session among the selected ones passes the label on to all of them; any other is labelled
      // alone.
      chatActions.onLabelSession(label, ...idsChosenWith(sessionId, useMultiSelection.getState()));
    },
  });
  // Goes to the rows as a prop, so like `onArchive` it should not change its identity with a
  // render.
  const onCreateLabel = useStableCallback(openCreateLabelDialog);

  // Has to stay below the hooks: React needs the same hooks in the same order, whether or not
  // there are items.
  if (items.length === 0) return <SessionListEmptyState currentFilter={currentFilter} />;

  // Shared by the flat list and the groups, so a row behaves alike in both.
  const renderRow = (session: SessionListMeta) => (
    <SessionRow
      key={session.id}
      session={session}
      mark={marks.get(session.id)}
      isTabStop={session.id === activeId}
      canDrag={sections !== undefined && labels.length > 0}
      events={rowEvents}
      onArchive={onArchive}
      onCreateLabel={onCreateLabel}
    />
  );
  // A list box may hold only options, so each group has its own, below its header's buttons.
  const renderRows = (label: string, sessions: readonly SessionListMeta[]) => (
    <SessionRows
      {...{ label, sessions, viewportRef, renderRow }}
      // The keys go to the active row, and the pills measure the marked ones.
      isPinned={({ id }) => id === activeId || marks.has(id)}
    />
  );
  // Works from the keys that the updater passes in, not from `collapsed` of this render, so two
  // quick toggles don't undo each other.
  const toggleGroup = (key: string) =>
    updateCollapsed((keys) => (keys.includes(key) ? keys.filter((other) => other !== key) : [...keys, key]));

  // The pills stand outside the scroll pane but inside the relative box, so they keep their place
  // while the rows move. Their key lists ids and marks, as in "Ada,waiting,Bo,unread". It changes
  // when a session goes from unread to waiting, and it is empty without marks, which hides the
  // pills.
  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      <DragToLabel items={items}>
        <ScrollPane viewportRef={viewportRef} containedWidth className="flex-1">
          <section
            ref={zoneRef}
            aria-label="Sessions"
            data-focus-zone="session-list"
            data-testid="session-list"
            className="px-2 pb-2"
          >
            {pagedGroups?.map(({ sessions, older, ...group }) => (
              <SessionGroup
                key={group.groupKey}
                {...group}
                isOpen={!collapsed.includes(group.groupKey)}
                status={<SessionRowStatus sessions={[...sessions, ...older]} />}
                onToggle={() => toggleGroup(group.groupKey)}
              >
                {renderRows(group.label, sessions)}
                {older.length > 0 && (
                  <button
                    type="button"
                    data-unread={ROW_MARKS.find((mark) => older.some(({ id }) => marks.get(id) === mark))}
                    className="focus-ring flex h-9 w-full items-center gap-2 rounded-md px-2.5 text-muted-foreground text-xs ring-inset hover:bg-foreground/5 hover:text-foreground"
                    onClick={() => {
                      // The button goes, and the focus with it. From here the keys lead on to the older ones.
                      document.getElementById(`item-${sessions.at(-1)?.id}`)?.focus();
                      // Must follow the focus call, which looks for the last row shown before the
                      // older ones join it.
                      showOlder(group.groupKey);
                    }}
                  >
                    Show {older.length.toLocaleString()} older
                    <SessionRowStatus sessions={older} />
                  </button>
                )}
              </SessionGroup>
            )) ?? renderRows('Sessions', items)}
          </section>
        </ScrollPane>
      </DragToLabel>
      <JumpToUnreadPills viewportRef={viewportRef} unreadKey={[...marks].join()} />
      {createLabelDialog}
    </div>
  );
}
