/*
 * Runs the backend sync with real sync classes against a fake fetch that can be switched from
 * offline to online, and moves fake time forward to show that the retry timer alone brings in the
 * data.
 */
import { trace } from '@opentelemetry/api';
import { useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { expect, onTestFinished, test, vi } from 'vitest';
import { TeamMemorySync } from '../../sync/team-memory-sync';
import { WritingStyleSync } from '../../sync/writing-style-sync';
import { syncWithBackend } from './workspaces';

useFreshConfigFolder();

test('team memories and writing styles arrive in a run that started without a network', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const memory = { slug: 'plan', name: 'Plan', content: 'Ship it', createdAt: '2025' };
  const styles = [{ platform: 'email', writingStyle: 'Short' }];
  let online = false;
  const backendFetch = async (path: string) => {
    if (!online) throw new TypeError('fetch failed');
    if (path.includes('/memories')) return Response.json({ ok: true, data: [memory] });
    if (path.includes('/writing-style')) return Response.json({ ok: true, data: { styles } });
    return Response.json([{ id: 'w1', name: 'Work', orgId: 'acme' }]);
  };
  const teamMemorySync = new TeamMemorySync(backendFetch, vi.fn());
  const writingStyleSync = new WritingStyleSync(backendFetch, () => ['w1']);
  const services = {
    authProvider: { getStatus: async () => ({ type: 'active' as const, userEmail: 'ann@example.com' }) },
    announcementPoller: { start: vi.fn() },
    backendFetch,
    teamMemorySync,
    writingStyleSync,
  };
  // The failed fetch rejects the first pass, yet that pass has already armed the one-minute retry.
  await expect(syncWithBackend(services, trace.getTracer('test').startSpan('test'))).rejects.toThrow();
  // This first retry fires while still offline, so the empty list also shows that a failed retry
  // arms another one.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(teamMemorySync.list()).toEqual([]);

  online = true;
  // The second retry, at two minutes, finds the backend and starts both syncs without a second
  // call to syncWithBackend.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(teamMemorySync.list()).toMatchObject([{ content: 'Ship it' }]);
  expect(writingStyleSync.stylesFor('w1')).toEqual([{ platform: 'email', content: 'Short' }]);
});
