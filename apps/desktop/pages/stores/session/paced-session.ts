import { shallow } from 'zustand/shallow';
import type { ClientSession } from './reducer/client-session';
import { resolveLegacyRouteHandle } from './session-handles';
import { useSessionStore } from './session-state';

/** Fast enough to read as flowing text, and slow enough to leave the page time for the keyboard. */
const STREAM_REDRAW_MS = 50;
/** A key that falls on a redraw waits for it, and somebody who types is watching their own words. */
const STREAM_REDRAW_WHILE_TYPING_MS = 250;
const TYPING_PAUSE_MS = 500;

export function readSession(handle: string): ClientSession | undefined {
  const state = useSessionStore.getState();
  return state.sessions.get(resolveLegacyRouteHandle(state, handle) ?? handle);
}

function hasOnlyMoreText(before?: ClientSession, after?: ClientSession): boolean {
  if (!before?.runtime.streaming || !after?.runtime.streaming) return false;
  return (
    shallow({ ...before, runtime: null }, { ...after, runtime: null }) &&
    shallow({ ...before.runtime, streaming: null }, { ...after.runtime, streaming: null })
  );
}

/** Makes a reader that answers the same record for as long as nothing changes but the text that is streaming. */
export function createSteadyReader(handle: string): () => ClientSession | undefined {
  let steady: ClientSession | undefined;
  return () => {
    const current = readSession(handle);
    if (current !== steady && !hasOnlyMoreText(steady, current)) steady = current;
    return steady;
  };
}

/** Reports a session's changes at once, except the growth of a text that is already streaming, which it gathers. */
export function subscribeToSession(handle: string, onChange: () => void): () => void {
  let seen = readSession(handle);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let typingUntil = 0;

  function noteKey({ timeStamp }: KeyboardEvent): void {
    typingUntil = timeStamp + TYPING_PAUSE_MS;
  }

  const redrawDelay = () =>
    performance.now() < typingUntil ? STREAM_REDRAW_WHILE_TYPING_MS : STREAM_REDRAW_MS;

  function report(): void {
    clearTimeout(timer);
    timer = undefined;
    onChange();
  }

  const unsubscribe = useSessionStore.subscribe(() => {
    const before = seen;
    seen = readSession(handle);
    if (seen === before) return;
    if (hasOnlyMoreText(before, seen)) timer ??= setTimeout(report, redrawDelay());
    else report();
  });
  window.addEventListener('keydown', noteKey, true);
  return () => {
    window.removeEventListener('keydown', noteKey, true);
    clearTimeout(timer);
    unsubscribe();
  };
}
