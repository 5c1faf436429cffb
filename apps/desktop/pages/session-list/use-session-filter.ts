/*
 * Holds the session list's filter and grouping and derives from them the sessions to show.
 * Archiving and stepping both work on the ids in the order they appear on screen, with the open
 * session's id put in for its row, so that an older run of an automation still has a place in the
 * list. The grouping is kept in storage; the filter lives in component state and starts at all
 * sessions.
 */
import { useCallback, useMemo, useState } from 'react';
import { isSameRow } from '../automations/runs/run-groups';
import { chatActions } from '../chat/chat-actions';
import { navigate, navigateToSession } from '../routes/navigation';
import { storageKeys } from '../storage/storage-keys';
import { readStoredValue, writeStoredValue } from '../storage/stored-value';
import { useFeatureGate, useLabels } from '../stores/data/data-hooks';
import { useViews } from '../stores/data/session-views';
import { useSessionMetaMap } from '../stores/session/session-hooks';
import {
  groupSessionsByLabel,
  resolveArchiveFollowUp,
  type SessionGroupBy,
} from '../stores/session/session-order';
import { useActiveWorkspaceId } from '../stores/workspace/workspace-state';
import { useStableCallback } from '../ui/use-stable-callback';
import { listedSessions } from './listed-sessions';
import { multiSelection } from './multi-selection-store';
import { matchesSessionFilter, type SessionFilter } from './session-filter';

interface SessionFilterContext {
  routeSessionId: string | null;
  /** The routed session, or else the selected one. */
  activeSessionId: string | null;
  isSessionsView: boolean;
}

export type SessionFilterState = ReturnType<typeof useSessionFilter>;

/**
 * A stored value other than 'none' reads as 'label', so an unknown one can't reach the state.
 */
function readGroupBy(): SessionGroupBy {
  return readStoredValue<string>(storageKeys.sessionGroupBy, 'label') === 'none' ? 'none' : 'label';
}

/** The window's filter and grouping, the sessions that pass, and the moves that follow the list's order. */
export function useSessionFilter({ routeSessionId, activeSessionId, isSessionsView }: SessionFilterContext) {
  const [sessionFilter, setSessionFilter] = useState<SessionFilter>({ kind: 'allSessions' });
  const [sessionGroupBy, setGroupBy] = useState(readGroupBy);
  const workspaceId = useActiveWorkspaceId();
  const metaMap = useSessionMetaMap();
  const { labels } = useLabels();
  const hasTasks = useFeatureGate('tasksAlpha');
  const { evaluateSession: evaluateViews } = useViews();
  // Any other chat would have the whole list sorted anew when it is opened.
  const openId = metaMap.get(routeSessionId ?? '')?.triggeredBy && routeSessionId;

  const filteredSessionMetas = useMemo(
    () =>
      listedSessions(metaMap.values(), workspaceId, { hasTasks, openId }).filter((session) =>
        matchesSessionFilter(session, sessionFilter, { evaluateViews }),
      ),
    [metaMap, workspaceId, hasTasks, openId, sessionFilter, evaluateViews],
  );

  const isRowOfOpen = (id: string) => isSameRow(metaMap.get(id), metaMap.get(routeSessionId ?? ''));

  // Without groups the flat list gives the order. With `may` open under the row `june`, the rows
  // june, offsite become may, offsite, and a search for the open id finds position 0.
  function visibleIds(): string[] {
    const groups = groupSessionsByLabel(filteredSessionMetas, labels, sessionGroupBy);
    return (groups?.visualItems ?? filteredSessionMetas).map(({ id }) =>
      routeSessionId && isRowOfOpen(id) ? routeSessionId : id,
    );
  }

  // The follow-up is worked out before the archive call, while the list still has the order the
  // user sees.
  const handleArchiveSession = useStableCallback((...sessionIds: string[]) => {
    const keepsArchived = sessionFilter.kind === 'all' || sessionFilter.kind === 'archived';
    const openId = sessionIds.some(isRowOfOpen) ? routeSessionId : null;
    // The open id stays in even when it is being archived, because its position tells which
    // neighbour comes next. Archiving `june` with `may` open leaves may, offsite.
    const left = visibleIds().filter((id) => id === openId || !sessionIds.includes(id));
    const followUp = resolveArchiveFollowUp(openId ?? '', routeSessionId, left, keepsArchived);
    chatActions.onArchiveSession(...sessionIds);
    // Under the filters 'all' and 'archived' the rows remain in the list, so they may stay
    // selected.
    if (!keepsArchived) multiSelection.removeFromSelection(sessionIds);
    if (followUp.kind === 'index') navigate({ kind: 'sessions' });
    if (followUp.kind !== 'session') return;
    multiSelection.select(followUp.sessionId, followUp.index);
    navigateToSession(followUp.sessionId);
  });

  const setSessionGroupBy = useCallback((groupBy: SessionGroupBy) => {
    writeStoredValue(storageKeys.sessionGroupBy, groupBy);
    setGroupBy(groupBy);
  }, []);

  const navigateToFilteredSessions = useStableCallback((filter: SessionFilter) => {
    setSessionFilter(filter);
    if (!isSessionsView) navigate({ kind: 'sessions' });
  });

  return {
    filteredSessionMetas,
    sessionFilter,
    sessionGroupBy,
    handleArchiveSession,
    setSessionGroupBy,
    navigateToFilteredSessions,
    /** Opens the row above or below the active one. It stops at the ends. */
    stepSession(delta: 1 | -1): void {
      const ids = visibleIds();
      // An active session that isn't listed gives -1, and then either direction opens the first
      // row. With three rows, stepping down from position 2 reads index 3, which is undefined, so
      // nothing is opened.
      const position = activeSessionId ? ids.indexOf(activeSessionId) : -1;
      const target = ids[position < 0 ? 0 : position + delta];
      if (target) navigateToSession(target);
    },
  };
}
