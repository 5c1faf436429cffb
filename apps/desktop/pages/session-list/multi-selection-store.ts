/*
 * Holds the selection in one store and offers the actions that change it. The pure functions of
 * `multi-selection` work out the next state, and the actions only hand them the current one and
 * store the result.
 */
import { create } from 'zustand';
import {
  EMPTY_SELECTION,
  MAX_SELECTED_SESSIONS,
  type MultiSelectionState,
  rangeFromAnchor,
  selectionOf,
  withAdded,
  withoutIds,
  withoutItem,
} from './multi-selection';

/** The window's selected sessions. `multiSelection` changes them. */
export const useMultiSelection = create<MultiSelectionState>(() => EMPTY_SELECTION);

const { getState, setState } = useMultiSelection;

export const multiSelection = {
  select: (id: string, index = -1) => setState(selectionOf([id], id, id, index)),
  addToSelection: (id: string, limit = MAX_SELECTED_SESSIONS) =>
    setState((state) => withAdded(state, id, limit)),
  removeSelectionItem: (id: string) => setState((state) => withoutItem(state, id)),
  removeFromSelection: (ids: readonly string[]) => setState((state) => withoutIds(state, ids)),
  setGroup: (ids: readonly string[], activeId?: string) => setState(selectionOf(ids, activeId)),
  // Merges a single field, so the selected ids, their order and the anchor stay as they are.
  setActive: (id: string) => setState({ selected: id }),
  clearMultiSelect: () => setState(({ selected }) => selectionOf(selected ? [selected] : [])),
  reset: () => setState(EMPTY_SELECTION),
  isSelected: (id: string) => getState().selectedIds.has(id),
  selectionCount: () => getState().selectedIds.size,
  isMultiSelectActive: () => getState().selectedIds.size > 1,
  /** Answers whether the limit cut the range short. */
  selectRange(index: number, orderedIds: readonly string[]): boolean {
    // Reads the state directly instead of through an updater, because `wasCut` has to be returned
    // as well as the selection stored.
    const { selection, wasCut } = rangeFromAnchor(getState(), index, orderedIds);
    setState(selection);
    return wasCut;
  },
};
