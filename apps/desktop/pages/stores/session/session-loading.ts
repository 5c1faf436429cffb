import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { resource } from '../../bridge-client/requests';
import { RequestMerger } from '../data/request-merger';
import { getWorkspaceId } from '../workspace/workspace-state';
import { dismissEndedBrowserWaits } from './browser-wait-toast';
import { nextPaint } from './next-paint';
import { type ClientSession, normalizeSession } from './reducer/client-session';
import { cancelDraftSave, leaveDrafts, returnToDrafts } from './session-drafts';
import { reportFailure } from './session-failures';
import { getSession, sessionIdOf } from './session-handles';
import { buildSessionMaps, withEntry, withLoadedSession, withoutSession } from './session-maps';
import { NO_SESSIONS, useSessionStore } from './session-state';

/** Enough to fill a window, and few enough to cross the bridge within a frame. */
const ENTRIES_SHOWN_FIRST = 100;

let generation = 0;
const loads = new RequestMerger();

/** Answers a test that turns true once the store has been cleared or the window shows another workspace. */
export function takeLoadToken(): () => boolean {
  const taken = { generation, workspaceId: getWorkspaceId() };
  return () => taken.generation !== generation || taken.workspaceId !== getWorkspaceId();
}

export function clearTransientState(): void {
  leaveDrafts();
  // The window no longer hears of them, nor can it show their chats.
  for (const session of useSessionStore.getState().sessions.values()) dismissEndedBrowserWaits(session);
  generation += 1;
  loads.forget();
  useSessionStore.setState({ ...NO_SESSIONS, isHydrated: false, preconditionFailure: null });
}

export function setSession(handle: string, session: ClientSession): void {
  const key = sessionIdOf(handle);
  dismissEndedBrowserWaits(getSession(key), session);
  useSessionStore.setState((state) => withLoadedSession(state, session, key));
}

export function removeSessionLocally(handle: string): void {
  const sessionId = sessionIdOf(handle);
  cancelDraftSave(sessionId);
  dismissEndedBrowserWaits(getSession(sessionId));
  useSessionStore.setState((state) => withoutSession(state, sessionId));
}

/** Fills the store with the sessions and saved drafts of the window's workspace. */
export async function hydrateWorkspace(): Promise<void> {
  const workspaceId = getWorkspaceId();
  if (!workspaceId) return;
  const isStale = takeLoadToken();
  const knownBefore = useSessionStore.getState().sessions;
  useSessionStore.setState({ hydrationFailed: false });
  const {
    sessions,
    drafts,
    draftFiles = {},
  } = await resource('sessions', 'bootstrap', { workspaceId }).catch((error) => {
    if (!isStale()) useSessionStore.setState({ hydrationFailed: true });
    throw error;
  });
  if (isStale()) return;
  const returned = returnToDrafts(
    sessions.map(({ id }) => id),
    drafts,
    draftFiles,
  );
  useSessionStore.setState((state) => {
    // A session that arrived while the list was on its way may be too new to be in it.
    const listed = new Set(sessions.map(({ id }) => id));
    const newer = [...state.sessions.values()].filter(({ id }) => !knownBefore.has(id) && !listed.has(id));
    return { ...buildSessionMaps([...newer, ...sessions], returned, state), isHydrated: true };
  });
}

/** The session stays unloaded, so nothing takes these entries for its transcript or adds to them. */
function showNewestEntries(sessionId: string, newestEntries: SessionEntry[]): void {
  useSessionStore.setState(({ sessions, loadedSessions }) => {
    const session = sessions.get(sessionId);
    if (!session || loadedSessions.has(sessionId)) return {};
    return { sessions: withEntry(sessions, sessionId, { ...session, newestEntries }) };
  });
}

/** A transcript of more than `maxEntries` has its end painted before the whole is asked for. */
async function loadSessionFromMain(sessionId: string, maxEntries?: number): Promise<void> {
  const isStale = takeLoadToken();
  try {
    let record = await resource('sessions', 'get', { sessionId, ...(maxEntries && { maxEntries }) });
    // A window that moves on to another workspace still shows the last one's route for a moment.
    if (record && record.workspaceId !== getWorkspaceId()) return;
    if (record?.isCutShort && !isStale()) {
      showNewestEntries(sessionId, record.entries);
      await nextPaint();
      if (isStale()) return;
      record = await resource('sessions', 'get', { sessionId });
    }
    if (isStale()) return;
    if (record) setSession(sessionId, normalizeSession(record));
    else removeSessionLocally(sessionId);
  } catch (error) {
    // The session may well exist, so it stays, and its draft with it.
    reportFailure('Failed to load session', error);
  }
}

/** The session with its transcript; null when it is unknown, another workspace's, or could not be loaded. */
export async function ensureSessionMessagesLoaded(handle: string): Promise<ClientSession | null> {
  const isLoaded = () => useSessionStore.getState().loadedSessions.has(sessionIdOf(handle));
  const sessionId = sessionIdOf(handle);
  // It runs once more after an event that came meanwhile, and then the chat is already shown.
  const load = () => loadSessionFromMain(sessionId, isLoaded() ? undefined : ENTRIES_SHOWN_FIRST);
  if (!isLoaded()) await loads.join(sessionId, load);
  return (isLoaded() && getSession(handle)) || null;
}

/** Starts the same load, but settles as soon as there is something to show: of a long chat, its end. */
export async function ensureSessionCanShow(handle: string): Promise<void> {
  const { promise: hasEnd, resolve } = Promise.withResolvers<void>();
  const look = () => getSession(handle)?.newestEntries && resolve();
  const unsubscribe = useSessionStore.subscribe(look);
  look();
  await Promise.race([ensureSessionMessagesLoaded(handle), hasEnd]);
  unsubscribe();
}

/** However many calls come during a load, they cause one more. */
export function reloadSession(sessionId: string): Promise<void> {
  return loads.refresh(sessionId, () => loadSessionFromMain(sessionId));
}
