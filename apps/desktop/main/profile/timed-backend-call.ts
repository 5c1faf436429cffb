import type { BackendEnvelope } from '@ostral/core/account/backend-envelope';
import { endTurnSpan, failTurnSpan, startTurnSpan } from '@ostral/shared/agent/turn-timing';
import { dataOrRefusal } from '../backend/data-or-refusal';

/** The data that the backend answers. The call is timed as "ipc.<name>". */
export async function timedBackendCall<Data>(
  name: string,
  call: () => Promise<BackendEnvelope<Data>>,
): Promise<Data> {
  const step = startTurnSpan(`ipc.${name}`);
  const reply = await call().catch((error: unknown) => {
    failTurnSpan(step);
    throw error;
  });
  endTurnSpan(step, reply.ok ? undefined : { reason: 'envelope_not_ok' });
  return dataOrRefusal(reply);
}
