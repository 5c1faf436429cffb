import { withDeadline } from '@ostral/core/async/with-deadline';
import type { SessionInstance } from '../session-instance';
import { DiskThread } from './disk-thread';

const disks = new WeakMap<SessionInstance, DiskThread>();
const waitingForDisk = new WeakSet<SessionInstance>();

/**
 * Waits no longer than `ms` for work on the files of a chat. As long as a disk has not answered, nothing more is asked for
 * that chat.
 */
export async function askDisk<Answer>(
  session: SessionInstance,
  ask: (disk: DiskThread) => Promise<Answer>,
  ms: number,
): Promise<Answer | undefined> {
  if (waitingForDisk.has(session)) return undefined;
  const disk = disks.get(session) ?? new DiskThread();
  disks.set(session, disk);
  let isOver = false;
  const asked = ask(disk).finally(() => {
    isOver = true;
    waitingForDisk.delete(session);
  });
  const answer = await withDeadline(asked, ms);
  if (!isOver) waitingForDisk.add(session);
  return answer;
}
