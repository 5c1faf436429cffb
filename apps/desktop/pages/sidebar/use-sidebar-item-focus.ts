/*
 * Tracks the sidebar's focusable buttons by id and moves the focus among them. Each button spreads
 * the returned props: its ref fills a shared map, its key handler looks up the neighbour there,
 * and its focus handler records the id and marks the zone as active. The zone's focusFirst returns
 * to the recorded button.
 */
import { type KeyboardEvent, useState } from 'react';
import { useFocusContext, useFocusZone } from '../keyboard/focus-zones';
import { useActiveWorkspaceId } from '../stores/workspace/workspace-state';

/** The order of the arrow keys, which is not the order on screen. */
const KEYBOARD_ORDER = [
  'nav:home',
  'nav:settings',
  'nav:automations',
  'nav:skills',
  'nav:sources',
  'nav:memory',
];

export type GetSidebarItemProps = ReturnType<typeof useSidebarItemFocus>;

/** The sidebar's keyboard zone: the arrow keys move between the Tools entries and the Settings button, as Tab does. */
export function useSidebarItemFocus() {
  const workspaceId = useActiveWorkspaceId();
  // Kept in state for one lasting map; changing it causes no render.
  const [elements] = useState(() => new Map<string, HTMLElement>());
  const [focused, setFocused] = useState<{ id: string; workspaceId: string | null }>();
  // A button remembered in another workspace does not count, so there the focus starts at the
  // first shown entry.
  const focusedId = focused?.workspaceId === workspaceId ? focused.id : undefined;
  const { focusZone } = useFocusContext();

  // Entries that are not mounted are skipped, so a gated one leaves no gap.
  const shownIds = () => KEYBOARD_ORDER.filter((id) => elements.has(id));
  const focusItem = (id = '') => elements.get(id)?.focus();

  useFocusZone({
    zoneId: 'sidebar',
    focusFirst: () =>
      requestAnimationFrame(() => focusItem(shownIds().find((id) => id === focusedId) ?? shownIds()[0])),
  });

  function handleKeyDown(event: KeyboardEvent, id: string): void {
    const ids = shownIds();
    const index = ids.indexOf(id);
    // Both ends wrap: with 6 ids, ArrowDown at index 5 gives 0, and ArrowUp at index 0 gives -1,
    // which at() reads as the last. Other keys give undefined.
    const target = { ArrowDown: (index + 1) % ids.length, ArrowUp: index - 1, Home: 0, End: -1 }[event.key];
    if (target !== undefined) focusItem(ids.at(target));
    else if (event.key === 'ArrowRight') focusZone('session-list', { intent: 'keyboard' });
    else return;
    // Reached only for handled keys; the rest keep their default action.
    event.preventDefault();
  }

  return (id: string) => ({
    'data-focused': id === focusedId,
    ref(element: HTMLElement | null): void {
      if (element) elements.set(id, element);
      else elements.delete(id);
    },
    onKeyDown: (event: KeyboardEvent) => handleKeyDown(event, id),
    onFocus(): void {
      setFocused({ id, workspaceId });
      // The button already has the focus, so the zone is told not to move it.
      focusZone('sidebar', { moveFocus: false });
    },
  });
}
