import { withDeadline } from '@ostral/core/async/with-deadline';
import type { SessionInstance } from '../session-instance';

const waitingForDisk = new WeakSet<SessionInstance>();

/**
 * Waits no longer than `ms` for work on the files of a chat. As long as a disk has not answered, nothing more is asked for
 * that chat: each further look would hold one of the few threads that read all files.
 */
export async function askDisk<Answer>(
  session: SessionInstance,
  ask: () => Promise<Answer>,
  ms: number,
): Promise<Answer | undefined> {
  if (waitingForDisk.has(session)) return undefined;
  let isOver = false;
  const asked = ask().finally(() => {
    isOver = true;
    waitingForDisk.delete(session);
  });
  const answer = await withDeadline(asked, ms);
  if (!isOver) waitingForDisk.add(session);
  return answer;
}
