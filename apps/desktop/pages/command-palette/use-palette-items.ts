/*
 * Collects the rows of an open command palette from the stores, the action registry and two
 * requests for memories. Store data comes through hooks, so the lists are put together anew at
 * each render, while memories arrive later and trigger a render of their own. One result holds the
 * short list for an empty query, the other the full list to search. The order of the full list
 * matters, because the filter keeps it among rows of equal score.
 */
import { listSettingsPages } from '@ostral/contract/routes/settings-pages';
import { useEffect, useState } from 'react';
import { rpc } from '../bridge-client/requests';
import { useActionRegistry } from '../keyboard/action-registry-provider';
import { useRoutedSessionId } from '../routes/navigation';
import { useMissingBackendFeatures, useResource } from '../stores/data/data-hooks';
import { useSessionIds, useSessionMetaMap, useSessionOptions } from '../stores/session/session-hooks';
import type { SessionListMeta } from '../stores/session/session-list-meta';
import { useWorkspaces } from '../stores/workspace/workspace-hooks';
import type { PaletteItem } from './palette-item';
import {
  actionItems,
  automationItem,
  connectedAppItems,
  memoryItems,
  sessionItem,
  settingsItem,
  skillItem,
  teamMemoryItems,
  ultrathinkItem,
  workspaceItem,
} from './palette-sources';

const SHORT_LIST = 5;

/** Memories are not cached, so they are read at each opening. The palette works without them. */
function useMemoryItems(): PaletteItem[] {
  const [personal, setPersonal] = useState<PaletteItem[]>([]);
  const [team, setTeam] = useState<PaletteItem[]>([]);
  // The empty dependency list makes this run once per mount. The two requests are independent: if
  // one fails, its list stays empty, a warning is logged and the other still shows.
  useEffect(() => {
    const warn = (error: unknown) => console.warn('[CommandPalette] Failed to load memories:', error);
    rpc('memory.list').then(({ files }) => setPersonal(memoryItems(files)), warn);
    rpc('teamMemory.list').then(
      ({ enabled, memories }) => setTeam(enabled ? teamMemoryItems(memories) : []),
      warn,
    );
  }, []);
  return [...personal, ...team];
}

function shortList(sessions: SessionListMeta[], category: string): PaletteItem[] {
  // The category is set after the spread, so "Unread" or "Recent" replaces the one that
  // sessionItem chose.
  return sessions.slice(0, SHORT_LIST).map((session) => ({ ...sessionItem(session), category }));
}

/** What an open palette offers: before anything is typed, and to a query. */
export function usePaletteItems(): { defaultItems: PaletteItem[]; searchItems: PaletteItem[] } {
  const meta = useSessionMetaMap();
  // The ids give the order. An id without metadata yields an empty array, which flatMap drops.
  const listed = useSessionIds()
    .flatMap((id) => meta.get(id) ?? [])
    .filter(({ hidden }) => !hidden);
  // Object.groupBy leaves out a group that has no members, hence the defaults. Within a group the
  // order is kept.
  const { sessions = [], archived = [] } = Object.groupBy(listed, ({ isArchived }) =>
    isArchived ? 'archived' : 'sessions',
  );
  const skills = useResource('skills').data;
  const automations = useResource('automations').data;
  const integrations = useResource('integrations').data;
  const memories = useMemoryItems();
  const actions = actionItems(useActionRegistry());
  const routedSessionId = useRoutedSessionId();
  // Hooks must run at every render, so the options are read even when no session is open; the row
  // for them is added further down only if there is one.
  const { ultrathinkEnabled } = useSessionOptions(routedSessionId);
  const { workspaces, activeWorkspaceId } = useWorkspaces();

  const missing = useMissingBackendFeatures();
  const unread = sessions.filter(({ hasUnread }) => hasUnread);
  // The start list depends on the unarchived sessions: with none of them, even if archived ones
  // exist, the actions are shown instead.
  return {
    defaultItems:
      sessions.length > 0 ? [...shortList(unread, 'Unread'), ...shortList(sessions, 'Recent')] : actions,
    searchItems: [
      ...sessions.map(sessionItem),
      ...skills.map(skillItem),
      ...automations.map(automationItem),
      ...connectedAppItems(integrations),
      ...memories,
      ...actions,
      ...(routedSessionId ? [ultrathinkItem(routedSessionId, ultrathinkEnabled)] : []),
      ...listSettingsPages(missing).map(settingsItem),
      ...workspaces.filter(({ id }) => id !== activeWorkspaceId).map(workspaceItem),
      // Below all that matches as well.
      ...archived.map(sessionItem),
    ],
  };
}
