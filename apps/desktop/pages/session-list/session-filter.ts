/*
 * Decides whether a session belongs in a filtered list. The label map is applied first and can
 * reject a session under any filter, even "all"; then the kind of the filter decides.
 */
import type { SessionListMeta } from '../stores/session/session-list-meta';

/** Stands for every label, or every view. */
const ANY = '__all__';

/** "allSessions" is what the menu calls "Active"; only "all" includes the archive. */
export type SessionFilter =
  | { kind: 'all' | 'allSessions' | 'unread' | 'flagged' | 'archived' }
  | { kind: 'label'; labelId: string }
  | { kind: 'view'; viewId: string };

export interface SessionFilterOptions {
  /** Answers the views that a session matches. */
  evaluateViews?: (session: SessionListMeta) => readonly { id: string }[];
  labelFilterMap?: ReadonlyMap<string, 'include' | 'exclude'>;
}

export function sessionFilterKey(filter: SessionFilter): string {
  // Joins the values in property order, so `{ kind: 'label', labelId: 'one' }` gives "label:one".
  return Object.values(filter).join(':');
}

function passesLabelMap(label: string | undefined, map: SessionFilterOptions['labelFilterMap']): boolean {
  const mark = label ? map?.get(label) : undefined;
  if (mark) return mark === 'include';
  // A session whose label has no mark passes unless some label is included. With only "one"
  // included, a session labelled "two" fails; with only "one" excluded, it passes.
  return ![...(map?.values() ?? [])].includes('include');
}

export function matchesSessionFilter(
  session: SessionListMeta,
  filter: SessionFilter | undefined,
  { evaluateViews, labelFilterMap }: SessionFilterOptions = {},
): boolean {
  if (!passesLabelMap(session.label, labelFilterMap)) return false;
  if (!filter) return true;
  const isActive = !session.isArchived;
  switch (filter.kind) {
    case 'all':
      return true;
    case 'archived':
      return !isActive;
    case 'allSessions':
      return isActive;
    case 'unread':
      return isActive && session.hasUnread === true;
    case 'flagged':
      return isActive && session.isFlagged === true;
    case 'label':
      return (
        isActive && Boolean(session.label) && (filter.labelId === ANY || filter.labelId === session.label)
      );
    // Without `evaluateViews` the chain is undefined and `??` lets the active session pass.
    case 'view':
      return (
        isActive &&
        (evaluateViews?.(session).some(({ id }) => filter.viewId === ANY || filter.viewId === id) ?? true)
      );
    default:
      // Reached only by a value outside the type, such as one read from elsewhere.
      throw new Error(`Unhandled session filter kind: ${JSON.stringify(filter)}`);
  }
}
