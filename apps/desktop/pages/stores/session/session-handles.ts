import { type SessionMaps, useSessionStore } from './session-state';

const handleIndexes = new WeakMap<SessionMaps['meta'], Map<string, string>>();

function buildHandleIndex(meta: SessionMaps['meta']): Map<string, string> {
  const index = new Map<string, string>();
  for (const { id, legacyRouteHandles = [] } of meta.values())
    for (const handle of legacyRouteHandles) if (!index.has(handle)) index.set(handle, id);
  handleIndexes.set(meta, index);
  return index;
}

/** The id of the session that a handle names. Older routes carry the agent engine's id rather than the session's. */
export function resolveLegacyRouteHandle(
  { meta }: SessionMaps,
  handle: string | null | undefined,
): string | undefined {
  if (!handle) return undefined;
  return meta.has(handle) ? handle : (handleIndexes.get(meta) ?? buildHandleIndex(meta)).get(handle);
}

export function resolveSessionHandle(handle: string | null | undefined): string | undefined {
  return resolveLegacyRouteHandle(useSessionStore.getState(), handle);
}

/** The session's id, or the handle itself for a session that the store does not know. */
export function sessionIdOf(handle: string): string {
  return resolveSessionHandle(handle) ?? handle;
}

export function getSession(handle: string) {
  return useSessionStore.getState().sessions.get(sessionIdOf(handle));
}
