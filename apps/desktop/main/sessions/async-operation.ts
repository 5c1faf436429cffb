import type { SessionContext } from './session-context';
import type { SessionInstance } from './session-instance';

/** Shows the session as busy in the pages while a command such as sharing runs. */
export async function withAsyncOperation<Result>(
  { events }: Pick<SessionContext, 'events'>,
  session: SessionInstance,
  work: () => Promise<Result>,
): Promise<Result> {
  const announce = (asyncOperationOngoing: boolean) => {
    session.isAsyncOperationOngoing = asyncOperationOngoing;
    events.sendUpdate(session, { kind: 'session_state', state: session.sessionState, asyncOperationOngoing });
  };
  announce(true);
  try {
    return await work();
  } finally {
    announce(false);
  }
}
