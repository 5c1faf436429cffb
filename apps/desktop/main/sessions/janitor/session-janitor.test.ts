import type { SessionListItem } from '@ostral/core/sessions/session-list-item';
import { useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { setSessionDraft } from '@ostral/shared/config/drafts';
import { expect, test, vi } from 'vitest';
import { SessionJanitor } from './session-janitor';

useFreshConfigFolder();

const heartbeat = (createdAt: number): SessionListItem => ({
  id: `s${createdAt}`,
  createdAt,
  hidden: true,
  label: 'heartbeat',
  workspaceId: 'w',
  workspaceName: 'Work',
  entries: [],
  pendingUserActionRequests: [],
  runtime: { sessionState: 'idle', streaming: null, pendingInputs: [], backgroundTasks: [] },
});

test('spares what became protected meanwhile, and outlives a failing provider and a failing deletion', async () => {
  const sessions = new Map([0, 1, 2, 3, 4, 5].map((time) => [`s${time}`, heartbeat(time)]));
  const swept = {
    getSessions: () => [...sessions.values()],
    hasEditedFiles: async () => false,
    async deleteSession(id: string) {
      if (id === 's3') throw new Error('busy');
      sessions.delete(id);
      sessions.set('s2', { ...heartbeat(2), sharedId: 'link' });
    },
  };
  const janitor = new SessionJanitor(swept, () => [null, 's0']);
  janitor.registerRuleProvider('automations', () => Promise.reject(new Error('unreadable')));
  janitor.registerRuleProvider('heartbeat', () => [
    { source: 'heartbeat', label: 'heartbeat', keepLatest: 1 },
  ]);
  setSessionDraft('s1', 'Tell Anna that');
  await janitor.kick();
  expect([...sessions.keys()]).toEqual(['s0', 's1', 's2', 's3', 's5']);
});

test('spares each run whose draft awaits the user, and every run while that is unknown', async () => {
  const run = (time: number) => ({
    ...heartbeat(time),
    label: undefined,
    triggeredBy: { automationId: 'a' },
  });
  const all = [...[1, 2, 3].map(run), ...[4, 5, 6].map(heartbeat)];
  const sessions = new Map(all.map((session) => [session.id, session]));
  const janitor = new SessionJanitor({
    getSessions: () => [...sessions.values()],
    hasEditedFiles: async () => false,
    deleteSession: async (id) => void sessions.delete(id),
  });
  janitor.registerRuleProvider('automations', () => [
    { source: 'automation', workspaceId: 'w', automationId: 'a', keepLatest: 1 },
    { source: 'heartbeat', label: 'heartbeat', keepLatest: 1 },
  ]);
  janitor.setDrafterFinder(() => Promise.reject(new Error('offline')));
  await expect(janitor.kick()).rejects.toThrow('offline');
  janitor.setDrafterFinder(async () => [null, 's1', 's4']);
  await janitor.kick();
  expect([...sessions.keys()]).toEqual(['s1', 's3', 's4', 's6']);
});

test('kicks during a sweep cause one more sweep, and the backstop runs until it is stopped', async () => {
  vi.useFakeTimers();
  const janitor = new SessionJanitor(
    { getSessions: () => [], hasEditedFiles: async () => false, deleteSession: async () => {} },
    () => [],
    1000,
  );
  const provider = vi.fn(async () => []);
  janitor.registerRuleProvider('heartbeat', provider);
  janitor.start();
  await Promise.all(Array.from({ length: 5 }, () => janitor.kick()));
  expect(provider).toHaveBeenCalledTimes(2);

  await vi.advanceTimersByTimeAsync(1000);
  janitor.stop();
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  expect(provider).toHaveBeenCalledTimes(3);
});
