import type { SessionListItem } from '@ostral/core/sessions/session-list-item';
import { shallow } from 'zustand/shallow';
import { refreshSessionOptions } from './composer-options';
import { type ClientSession, normalizeSession } from './reducer/client-session';
import { toSessionListMeta } from './session-list-meta';
import type { SessionDraft, SessionMaps } from './session-state';

/** Keeps the map itself when the value is already there, so that its readers are not woken. */
export function withEntry<Value>(
  map: ReadonlyMap<string, Value>,
  key: string,
  value: Value,
): ReadonlyMap<string, Value> {
  return map.get(key) === value ? map : new Map(map).set(key, value);
}

function withoutEntry<Value>(map: ReadonlyMap<string, Value>, key: string): ReadonlyMap<string, Value> {
  const next = new Map(map);
  next.delete(key);
  return next;
}

export function withoutSession(maps: SessionMaps, id: string): SessionMaps {
  return {
    sessions: withoutEntry(maps.sessions, id),
    meta: withoutEntry(maps.meta, id),
    sessionIds: maps.sessionIds.filter((other) => other !== id),
    loadedSessions: new Set([...maps.loadedSessions].filter((other) => other !== id)),
    drafts: withoutEntry(maps.drafts, id),
    options: withoutEntry(maps.options, id),
  };
}

/** What was typed under a handle follows the session to its id, unless the id has its own. */
function movedTo(maps: SessionMaps, from: string, to: string): SessionMaps {
  const rest = withoutSession(maps, from);
  const draft = maps.drafts.get(to) ?? maps.drafts.get(from);
  const options = maps.options.get(to) ?? maps.options.get(from);
  return {
    ...rest,
    drafts: draft ? withEntry(rest.drafts, to, draft) : rest.drafts,
    options: options ? withEntry(rest.options, to, options) : rest.options,
  };
}

/** Installs a session with its transcript. `key` is what the store knew it as until now. */
export function withLoadedSession(
  current: SessionMaps,
  session: ClientSession,
  key = session.id,
): SessionMaps {
  const { id } = session;
  const maps = key === id ? current : movedTo(current, key, id);
  const meta = toSessionListMeta(session);
  return {
    sessions: withEntry(maps.sessions, id, session),
    meta: shallow(maps.meta.get(id), meta) ? maps.meta : withEntry(maps.meta, id, meta),
    sessionIds: maps.meta.has(id) ? maps.sessionIds : [id, ...maps.sessionIds],
    loadedSessions: maps.loadedSessions.has(id) ? maps.loadedSessions : new Set(maps.loadedSessions).add(id),
    drafts: maps.drafts,
    options: withEntry(maps.options, id, refreshSessionOptions(maps.options.get(id), session)),
  };
}

/** The maps for a fresh list. A loaded session keeps its transcript, and what was typed wins over what was saved. */
export function buildSessionMaps(
  list: readonly SessionListItem[],
  savedDrafts: Record<string, SessionDraft>,
  previous: SessionMaps,
): SessionMaps {
  const sessions = list.map((record): ClientSession => {
    const known = previous.sessions.get(record.id);
    if (known && previous.loadedSessions.has(record.id)) return known;
    // A long chat that is still loading goes on showing its end.
    return {
      ...normalizeSession(record),
      ...(known?.newestEntries && { newestEntries: known.newestEntries }),
    };
  });
  const byId = <Value>(project: (session: ClientSession) => Value) =>
    new Map(sessions.map((session) => [session.id, project(session)]));
  const sessionIds = sessions
    .toSorted((a, b) => (b.lastMessageAt ?? 0) - (a.lastMessageAt ?? 0))
    .map(({ id }) => id);
  return {
    sessions: byId((session) => session),
    meta: byId(toSessionListMeta),
    sessionIds,
    loadedSessions: new Set(sessionIds.filter((id) => previous.loadedSessions.has(id))),
    drafts: new Map([...Object.entries(savedDrafts), ...previous.drafts]),
    options: byId((session) => refreshSessionOptions(previous.options.get(session.id), session)),
  };
}
