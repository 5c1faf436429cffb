import type { LabelConfig } from '@ostral/core/labels/label-config';
import type { SessionListMeta } from './session-list-meta';

export type SessionGroupBy = 'label' | 'none';

export interface SessionGroups {
  /** Every session in the order of the screen, which keys and range selections follow. */
  visualItems: SessionListMeta[];
  unlabeled: SessionListMeta[];
  orderedGroups: { config: LabelConfig; sessions: SessionListMeta[] }[];
}

/** The display order: the latest message first. */
export function compareSessions(a: SessionListMeta, b: SessionListMeta): number {
  return (b.lastMessageAt ?? 0) - (a.lastMessageAt ?? 0) || a.id.localeCompare(b.id);
}

/** Null when the list is to be shown flat. A session whose label no longer exists counts as unlabelled. */
export function groupSessionsByLabel(
  sessions: readonly SessionListMeta[],
  labels: readonly LabelConfig[],
  groupBy: SessionGroupBy,
): SessionGroups | null {
  if (groupBy === 'none' || !sessions.some(({ label }) => label)) return null;
  const known = new Set(labels.map(({ id }) => id));
  const buckets = Map.groupBy(sessions, ({ label }) => (label && known.has(label) ? label : null));
  const unlabeled = buckets.get(null) ?? [];
  const orderedGroups = labels.flatMap((config) => {
    const members = buckets.get(config.id);
    return members ? [{ config, sessions: members }] : [];
  });
  return {
    visualItems: [...unlabeled, ...orderedGroups.flatMap((group) => group.sessions)],
    unlabeled,
    orderedGroups,
  };
}

type ArchiveFollowUp = { kind: 'stay' | 'index' } | { kind: 'session'; sessionId: string; index: number };

/** Archiving the open session moves on to the one below it, or above it at the end of the list. */
export function resolveArchiveFollowUp(
  archivedId: string,
  routedId: string | null,
  visibleIds: readonly string[],
  keepsArchived: boolean,
): ArchiveFollowUp {
  if (archivedId !== routedId || keepsArchived) return { kind: 'stay' };
  const position = visibleIds.indexOf(archivedId);
  const index = position + 1 < visibleIds.length ? position + 1 : position - 1;
  const sessionId = visibleIds[index];
  return sessionId ? { kind: 'session', sessionId, index } : { kind: 'index' };
}
