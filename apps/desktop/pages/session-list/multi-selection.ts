export const MAX_SELECTED_SESSIONS = 4;

export interface MultiSelectionState {
  /** The open session, or the active one among several. */
  selected: string | null;
  selectedIds: ReadonlySet<string>;
  /** The fixed end of a range selection. */
  anchorId: string | null;
  /** The anchor's place in the visible order; -1 when unknown. */
  anchorIndex: number;
  /** The selected sessions in the order of their selection. */
  paneOrder: readonly string[];
}

type State = MultiSelectionState;

export const EMPTY_SELECTION: State = {
  selected: null,
  selectedIds: new Set(),
  anchorId: null,
  anchorIndex: -1,
  paneOrder: [],
};

export function selectionOf(
  ids: readonly string[],
  selected = ids[0],
  anchorId = selected,
  anchorIndex = -1,
): State {
  if (selected === undefined) return EMPTY_SELECTION;
  return { selected, selectedIds: new Set(ids), anchorId: anchorId ?? selected, anchorIndex, paneOrder: ids };
}

/** What a command on a session is about: every selected one when it is among them, or else it alone. */
export function idsChosenWith(id: string, { selectedIds }: State): string[] {
  return selectedIds.has(id) ? [...selectedIds] : [id];
}

/** The newcomer goes right after the active session, and becomes active itself. */
export function withAdded(state: State, id: string, limit: number): State {
  if (state.selectedIds.has(id) || state.paneOrder.length >= limit) return state;
  const position = state.selected ? state.paneOrder.indexOf(state.selected) + 1 : 0;
  return selectionOf(state.paneOrder.toSpliced(position, 0, id), id);
}

/** The only selected session stays. When the active one goes, the one that takes its place becomes active. */
export function withoutItem(state: State, id: string): State {
  if (!state.selectedIds.has(id) || state.paneOrder.length === 1) return state;
  const rest = state.paneOrder.filter((other) => other !== id);
  const successor = rest[state.paneOrder.indexOf(id)] ?? rest.at(-1);
  return selectionOf(rest, state.selected && state.selected !== id ? state.selected : successor);
}

export function withoutIds(state: State, ids: readonly string[]): State {
  const rest = state.paneOrder.filter((id) => !ids.includes(id));
  const selected = rest.find((id) => id === state.selected) ?? rest[0];
  return selectionOf(
    rest,
    selected,
    rest.find((id) => id === state.anchorId),
  );
}

/** The rows from the anchor to `index`. Beyond the limit, the range keeps the end at the anchor. */
export function rangeFromAnchor({ anchorId }: State, index: number, orderedIds: readonly string[]) {
  const anchor = anchorId === null ? index : Math.max(0, orderedIds.indexOf(anchorId));
  const reach = MAX_SELECTED_SESSIONS - 1;
  const end = Math.min(Math.max(index, anchor - reach), anchor + reach);
  const ids = orderedIds.slice(Math.min(anchor, end), Math.max(anchor, end) + 1);
  return { selection: selectionOf(ids, orderedIds[end], orderedIds[anchor], anchor), wasCut: end !== index };
}
