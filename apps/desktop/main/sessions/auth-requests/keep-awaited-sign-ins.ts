import { isDeepStrictEqual } from 'node:util';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';

/** The agent has ended its turn, so after a restart nothing else would tell what it waits for. */
export function keepAwaitedSignIns(context: SessionContext, session: SessionInstance): void {
  const awaited = context.authRequests.listAwaited(session);
  if (isDeepStrictEqual(awaited, session.awaitedSignIns ?? [])) return;
  session.awaitedSignIns = awaited;
  context.persistSession(session);
}
