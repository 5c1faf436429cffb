import { fail, type IpcResponse, ok } from '@ostral/contract/envelope';
import type { BackendEnvelope } from '@ostral/core/account/backend-envelope';
import { endTurnSpan, failTurnSpan, startTurnSpan } from '@ostral/shared/agent/turn-timing';
import { ipcLog } from '@ostral/shared/logging/logger';
import { failureMessage } from '../ipc/failure-message';

interface OperationTexts {
  /** Such as "profile.get". */
  name: string;
  /** Completes "failed to …" in the log. */
  action: string;
  /** For the user, when what was thrown has no message. */
  fallback: string;
}

/** Answers a page with the outcome of one backend call. */
export async function answerFromBackend<Data>(
  { name, action, fallback }: OperationTexts,
  call: () => Promise<BackendEnvelope<Data>>,
): Promise<IpcResponse<Data>> {
  const step = startTurnSpan(`ipc.${name}`);
  try {
    const reply = await call();
    endTurnSpan(step, reply.ok ? undefined : { reason: 'envelope_not_ok' });
    return reply.ok ? ok(reply.data) : fail('internal', reply.error.message, { kind: 'retry' });
  } catch (error) {
    failTurnSpan(step);
    ipcLog.warn(`${name}: failed to ${action}:`, error);
    return fail('provider_unavailable', failureMessage(error, fallback), {
      kind: 'retry',
      backoff: true,
    });
  }
}
