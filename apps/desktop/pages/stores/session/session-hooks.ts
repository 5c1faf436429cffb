import { useCallback, useSyncExternalStore } from 'react';
import { DEFAULT_SESSION_OPTIONS } from './composer-options';
import { readSession, subscribeToSession } from './paced-session';
import type { ClientSession } from './reducer/client-session';
import { resolveLegacyRouteHandle } from './session-handles';
import { EMPTY_DRAFT, type SessionState, useSessionStore } from './session-state';

type Handle = string | null | undefined;

function useResolved<Value>(
  handle: Handle,
  select: (state: SessionState, sessionId: string) => Value,
): Value {
  return useSessionStore((state) => select(state, resolveLegacyRouteHandle(state, handle) ?? handle ?? ''));
}

/** One part of a session. Only `runtime.streaming` changes with a streamed delta, so select as little as you need. */
export function useSessionSelector<Value>(
  handle: Handle,
  select: (session: ClientSession) => Value,
): Value | undefined {
  return useResolved(handle, ({ sessions }, id) => {
    const session = sessions.get(id);
    return session && select(session);
  });
}

/** The whole session, so it renders again as streamed text grows, though not for every delta. */
export function useSession(handle: Handle): ClientSession | undefined {
  const key = handle ?? '';
  const subscribe = useCallback((onChange: () => void) => subscribeToSession(key, onChange), [key]);
  return useSyncExternalStore(subscribe, () => readSession(key));
}

export const useSessionMetaMap = () => useSessionStore((state) => state.meta);

export const useSessionIds = () => useSessionStore((state) => state.sessionIds);

export const useResolvedSessionId = (handle: Handle) =>
  useSessionStore((state) => resolveLegacyRouteHandle(state, handle) ?? null);

export const useIsSessionLoaded = (handle: Handle) =>
  useResolved(handle, (state, id) => state.loadedSessions.has(id));

export const useSessionMeta = (handle: Handle) => useResolved(handle, (state, id) => state.meta.get(id));

export const useSessionOptions = (handle: Handle) =>
  useResolved(handle, (state, id) => state.options.get(id) ?? DEFAULT_SESSION_OPTIONS);

export const useSessionDraft = (handle: Handle) =>
  useResolved(handle, (state, id) => state.drafts.get(id) ?? EMPTY_DRAFT);
