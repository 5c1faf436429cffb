/*
 * Runs one poller on fake timers against a backend whose reply the test swaps as it goes. The
 * steps share one clock, so each wait builds on those before it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { AnnouncementPoller } from './announcement-poller';

const MINUTE = 60_000;

afterEach(() => vi.useRealTimers());

test('backs off while the backend fails, then publishes once, withdraws, and honours an acknowledgement', async () => {
  vi.useFakeTimers();
  let reply = () => new Response(null, { status: 500 });
  const backendFetch = vi.fn(async (_path: string) => reply());
  const changes: unknown[] = [];
  const poller = new AnnouncementPoller({
    backendFetch,
    onCurrentChanged: (current) => changes.push(current),
  });
  const wait = (minutes: number) => vi.advanceTimersByTimeAsync(minutes * MINUTE);
  const news = () => Response.json({ ok: true, data: { id: 'a 1' } });

  poller.start();
  // Polls fail at 0 and 30 minutes, which doubles the wait to 30 and then 60. The third is due at
  // 90.
  await wait(89);
  expect(backendFetch).toHaveBeenCalledTimes(2);

  reply = news;
  // The polls at 90 and 105 minutes bring the same announcement, and only the first publishes it.
  await wait(16);
  expect(backendFetch).toHaveBeenCalledTimes(4);
  reply = () => new Response(null, { status: 204 });
  await wait(15);
  expect(changes).toEqual([{ id: 'a 1' }, null]);

  poller.acknowledge('a 1');
  reply = news;
  await wait(15);
  expect(backendFetch).toHaveBeenLastCalledWith('/api/v1/announcements/current?lastAckedId=a+1');
  expect(poller.getCurrent()).toBeNull();
});
