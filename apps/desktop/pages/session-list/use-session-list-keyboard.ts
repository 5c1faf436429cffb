/*
 * Connects the session list's mouse and keyboard input to the shared selection and to navigation.
 * Rows report through one lasting record of handlers, which reads the current ids and listbox from
 * a ref; the listbox handles movement and calls back to open or extend. Effects then bring the
 * selection, the active index and the focus back in line when the rows change. Opening a session
 * selects it and navigates to it, whereas toggling or extending touches the selection alone.
 */
import { type KeyboardEvent, type MouseEvent, useEffect, useMemo } from 'react';
import { isSameRow } from '../automations/runs/run-groups';
import { useEscapeInterrupt } from '../composer/escape-interrupt';
import { useRegisterAction } from '../keyboard/action-registry-provider';
import { useFocusContext, useFocusZone } from '../keyboard/focus-zones';
import { isOverlayOpen } from '../keyboard/is-overlay-open';
import { useListboxNavigation } from '../keyboard/use-listbox-navigation';
import { navigateToSession } from '../routes/navigation';
import { useSessionMeta } from '../stores/session/session-hooks';
import type { SessionListMeta } from '../stores/session/session-list-meta';
import { sessionSwitchTracker } from '../telemetry/session-switch-tracker';
import { appToast } from '../ui/app-toast';
import { isFocusFree } from '../ui/focus-rest';
import { useLatest } from '../ui/use-latest';
import { MAX_SELECTED_SESSIONS } from './multi-selection';
import { multiSelection, useMultiSelection } from './multi-selection-store';

/** What a row reports to its list. The record keeps its identity, so that rows need not render with the list. */
export interface SessionRowEvents {
  onPress: (event: MouseEvent, sessionId: string) => void;
  onClick: (event: MouseEvent) => void;
  onKeyDown: (event: KeyboardEvent, sessionId: string) => void;
  onFocus: (sessionId: string) => void;
  onElement: (element: HTMLElement | null, sessionId: string) => void;
}

function showLimit(description = `You can select up to ${MAX_SELECTED_SESSIONS} sessions.`): void {
  appToast.info('Maximum selection reached', { description });
}

/**
 * Tells the tracker before the selection and the route change, so that their work falls within the
 * tracked switch.
 */
function openSession(id: string, index: number): void {
  sessionSwitchTracker.startSessionSwitch(id);
  multiSelection.select(id, index);
  navigateToSession(id);
}

/**
 * The limit is checked after the removal case, so a selected row can still be taken out when the
 * selection is full.
 */
function toggleSelected(id: string): void {
  if (multiSelection.isSelected(id)) multiSelection.removeSelectionItem(id);
  else if (multiSelection.selectionCount() >= MAX_SELECTED_SESSIONS) showLimit();
  else multiSelection.addToSelection(id);
}

/** Binds the list's presses, keys and shortcuts to the selection. `items` are the rows on screen, in their order. */
export function useSessionListKeyboard(items: readonly SessionListMeta[], onFocusChatInput: () => void) {
  // Memoised because effects and actions below use `ids`: a new array on each render would run the
  // pruning effect each time.
  const ids = useMemo(() => items.map(({ id }) => id), [items]);
  const selected = useMultiSelection((state) => state.selected);
  const selectedIds = useMultiSelection((state) => state.selectedIds);
  const selectedMeta = useSessionMeta(selected);
  const selectedIndex = items.findIndex((row) => isSameRow(row, selectedMeta));
  // An opened chat leaves the list of unread ones. The next row takes its place, and has yet to be opened.
  const hasOpenedLeft = selected !== null && selectedIndex < 0;
  const { focusZone } = useFocusContext();
  const { showEscapeOverlay } = useEscapeInterrupt();

  function selectRange(index: number): void {
    if (multiSelection.selectRange(index, ids)) showLimit();
  }

  const listbox = useListboxNavigation({
    items: ids,
    getId: (id) => id,
    initialIndex: Math.max(0, selectedIndex),
    onNavigate: openSession,
    onExtendSelection: selectRange,
    // In a multiple selection, activating a member makes it the active one and keeps the others
    // selected. A row outside it is opened instead. The chat input gets the focus a frame later.
    onActivate(id, index) {
      if (multiSelection.isMultiSelectActive() && multiSelection.isSelected(id)) multiSelection.setActive(id);
      else openSession(id, index);
      requestAnimationFrame(onFocusChatInput);
    },
  });
  // Lets the handlers memoised below see the values of the latest render without being rebuilt for
  // them.
  const latest = useLatest({ ids, listbox, selectRange, hasOpenedLeft });
  const { zoneRef, isFocused } = useFocusZone({
    zoneId: 'session-list',
    focusFirst: () => requestAnimationFrame(() => latest.current.listbox.focusActiveItem()),
  });

  // Of several, those stay selected that the list shows: nobody expects a command to reach one that is not marked.
  useEffect(() => {
    // A single selected session is exempt: an opened chat that has left the list must stay
    // selected, and `hasOpenedLeft` depends on that.
    const unseen = [...selectedIds].filter((id) => !ids.includes(id));
    if (selectedIds.size > 1 && unseen.length > 0) multiSelection.removeFromSelection(unseen);
  }, [ids, selectedIds]);

  useEffect(() => latest.current.listbox.setActiveIndex(selectedIndex), [latest, selectedIndex]);

  // When the focused row leaves the list, the focus falls free. From a control it is not the list's to take.
  useEffect(() => {
    if (isFocused && ids.length > 0 && isFocusFree()) latest.current.listbox.focusActiveItem();
  }, [latest, isFocused, ids.length]);

  useRegisterAction(
    'sessionList.selectAll',
    () => {
      // With more rows than the limit, the first ones up to it are taken. The active session is
      // handed over if it is among them, otherwise undefined.
      const first = ids.slice(0, MAX_SELECTED_SESSIONS);
      multiSelection.setGroup(
        first,
        first.find((id) => id === selected),
      );
      if (ids.length > first.length) showLimit(`Showing the first ${MAX_SELECTED_SESSIONS} sessions.`);
    },
    { enabled: () => zoneRef.current?.contains(document.activeElement) === true },
  );
  useRegisterAction(
    'sessionList.clearSelection',
    () => {
      multiSelection.clearMultiSelect();
      if (selected) navigateToSession(selected);
    },
    { enabled: () => multiSelection.isMultiSelectActive() && !showEscapeOverlay && !isOverlayOpen() },
  );

  // Depends on just the ref and `focusZone`, so new items don't change the record and memoised
  // rows aren't redrawn for it.
  const rowEvents = useMemo((): SessionRowEvents => {
    const indexOf = (id: string) => latest.current.ids.indexOf(id);
    return {
      // Command or Control is tested first, so together with Shift it still toggles the one row.
      onPress(event, id) {
        if (event.metaKey || event.ctrlKey) toggleSelected(id);
        else if (event.shiftKey) latest.current.selectRange(indexOf(id));
        else openSession(id, indexOf(id));
      },
      // Also of the open chat, which takes the focus only as it opens.
      onClick({ metaKey, ctrlKey, shiftKey }) {
        if (!metaKey && !ctrlKey && !shiftKey) focusZone('chat');
      },
      // Suppose the unread rows are a, b, c and opening a removes it. Down on b then opens b
      // itself; handed to the listbox, the key would count b as already visited.
      onKeyDown(event, id) {
        const neighbour = ({ ArrowLeft: 'sidebar', ArrowRight: 'chat' } as const)[event.key];
        if (neighbour) focusZone(neighbour, { intent: 'keyboard' });
        else if (event.key === 'ArrowDown' && !event.shiftKey && latest.current.hasOpenedLeft)
          openSession(id, indexOf(id));
        else return latest.current.listbox.getItemProps(id, indexOf(id)).onKeyDown(event);
        // Reached just for the keys handled here. The listbox branch returns before it and decides
        // for itself about the browser's default.
        event.preventDefault();
      },
      onFocus(id) {
        focusZone('session-list', { intent: 'click' });
        // Focus can arrive without a key of the list, for instance by Tab, so the listbox is told
        // which row its next move starts from.
        latest.current.listbox.setActiveIndex(indexOf(id));
      },
      onElement: (element, id) => latest.current.listbox.getItemProps(id, -1).ref(element),
    };
  }, [latest, focusZone]);

  // `activeId` is undefined when the list is empty.
  return { zoneRef, rowEvents, activeId: ids[listbox.activeIndex] };
}
