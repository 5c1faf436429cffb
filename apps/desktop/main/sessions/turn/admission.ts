import type { SessionInstance } from '../session-instance';

/**
 * Only one thing at a time is made ready for the agent. Otherwise a second would find the session idle while the first
 * still prepares its attachments or copies the conversation, and the two turns would replace each other.
 */
export async function admit<Result>(
  session: SessionInstance,
  prepare: () => Result | Promise<Result>,
): Promise<Result> {
  const earlier = session.sendAdmission;
  const admission = Promise.withResolvers<void>();
  session.sendAdmission = admission.promise;
  try {
    await earlier;
    return await prepare();
  } finally {
    admission.resolve();
  }
}
