import { ipcClient } from './ipc-client';

/** For what an agent can have changed meanwhile without a word. */
export const onTurnEnd = (listener: () => unknown): (() => void) =>
  ipcClient.onSessionEvent((event) => {
    if (
      event.type === 'ostral_update' &&
      event.patch.kind === 'session_state' &&
      event.patch.state === 'idle'
    )
      listener();
  });
