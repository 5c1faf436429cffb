/*
 * React hooks that read the session store by handle, where a handle may be a session id or an
 * older route's. Most select one slice through useResolved, and a component renders again only
 * when that slice is a different value. The whole session and its streaming text go through the
 * paced readers instead, so that a fast stream does not render the page for each delta.
 */
import type { StreamingText } from '@ostral/core/sessions/session-runtime-projection';
import { useCallback, useMemo, useSyncExternalStore } from 'react';
import { DEFAULT_SESSION_OPTIONS } from './composer-options';
import { createSteadyReader, readSession, subscribeToSession } from './paced-session';
import type { ClientSession } from './reducer/client-session';
import { resolveLegacyRouteHandle } from './session-handles';
import { EMPTY_DRAFT, type SessionState, useSessionStore } from './session-state';

type Handle = string | null | undefined;

function useResolved<Value>(
  handle: Handle,
  select: (state: SessionState, sessionId: string) => Value,
): Value {
  // Resolved anew on each read, so the hook follows a session once its handle becomes known. Until
  // then the handle itself is the key, under which a draft may already be kept.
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

/** The whole session. It does not follow the growth of `runtime.streaming`: `useStreamingText` does. */
export function useSession(handle: Handle): ClientSession | undefined {
  // Kept for as long as the handle stays the same, because useSyncExternalStore needs an unchanged
  // snapshot to be the same object on each read.
  const read = useMemo(() => createSteadyReader(handle ?? ''), [handle]);
  return useSyncExternalStore(useSessionStore.subscribe, read);
}

/** The text that is arriving. It renders again as the text grows, though not for every delta. */
export function useStreamingText(handle: Handle): StreamingText | null | undefined {
  // React subscribes again whenever this function changes, hence the callback tied to the handle.
  const subscribe = useCallback(
    (onChange: () => void) => (handle ? subscribeToSession(handle, onChange) : () => {}),
    [handle],
  );
  return useSyncExternalStore(subscribe, () => (handle ? readSession(handle)?.runtime.streaming : undefined));
}

export const useSessionMetaMap = () => useSessionStore((state) => state.meta);

/**
 * Newest message first as of the last hydration. A new session goes in front, but a later message
 * does not move a known one.
 */
export const useSessionIds = () => useSessionStore((state) => state.sessionIds);

/**
 * Null for an unknown handle, unlike useResolved, which falls back to the handle.
 */
export const useResolvedSessionId = (handle: Handle) =>
  useSessionStore((state) => resolveLegacyRouteHandle(state, handle) ?? null);

/**
 * Stays false while only the newest entries of a long chat are shown.
 */
export const useIsSessionLoaded = (handle: Handle) =>
  useResolved(handle, (state, id) => state.loadedSessions.has(id));

export const useSessionMeta = (handle: Handle) => useResolved(handle, (state, id) => state.meta.get(id));

/**
 * The default is one shared object, since a new one on each read would count as a change.
 */
export const useSessionOptions = (handle: Handle) =>
  useResolved(handle, (state, id) => state.options.get(id) ?? DEFAULT_SESSION_OPTIONS);

export const useSessionDraft = (handle: Handle) =>
  useResolved(handle, (state, id) => state.drafts.get(id) ?? EMPTY_DRAFT);
