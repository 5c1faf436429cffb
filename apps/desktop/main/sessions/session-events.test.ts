/*
 * Checks how session events reach windows and listeners, what a list item exposes, and what a
 * refresh from disk may overwrite. Sessions come from a store fixture, and state is assigned
 * straight onto them to stand for a turn in progress.
 */
import { assistantEntry, noticeEntry } from '@ostral/shared/sessions/entries.fixture';
import { expect, test, vi } from 'vitest';
import { setLocalClaudeSdkRuntimeBinding } from '../session-runtime/local/runtime-binding';
import { refreshSessionInstanceFromDiscovery } from './build-session-instance';
import { SessionEvents } from './session-events';
import { setUpStore } from './store/store.fixture';

function setUpEvents() {
  const warn = vi.fn();
  return { warn, events: new SessionEvents({ getPendingAuthRequests: () => [], log: { warn } }) };
}

test('a window or listener that throws does not keep the others from hearing', async () => {
  const { events } = setUpEvents();
  const session = await setUpStore().create();
  const heard = vi.fn();
  const broken = () => {
    throw new Error('gone');
  };
  // The broken target comes first, as does the broken listener below, so an uncaught throw would
  // keep `heard` from being called.
  events.setWindowManager({
    getSessionEventTargets: (workspaceId) => (workspaceId === 'w' ? [broken, heard] : []),
  });
  events.clearWorkflowPicker(session);
  events.addSessionActivityListener(broken);
  const remove = events.addSessionActivityListener(heard);
  const activity = { kind: 'user_replied', sessionId: session.id, workspaceId: 'w', label: null } as const;
  events.emitSessionActivity(activity);
  // The second emission must go unheard, which shows that the returned function unsubscribes.
  remove();
  events.emitSessionActivity(activity);
  // `flat` turns the argument lists into one list in call order. `toEqual` fixes its length at
  // two, so a third delivery would fail the test.
  expect(heard.mock.calls.flat()).toEqual([
    { type: 'ostral_update', sessionId: session.id, patch: { kind: 'pending_workflow_picker', cards: null } },
    activity,
  ]);
});

test('a list item shows the running state and nothing internal', async () => {
  const session = await setUpStore().create({ todoTaskId: 'task' });
  setLocalClaudeSdkRuntimeBinding(session, { sdkSessionId: 'E' });
  Object.assign(session, {
    streamingText: 'Hel',
    entries: [assistantEntry('a', 'Hi'), noticeEntry('n')],
    envOverrides: { KEY: 'secret' },
  });
  // The notice is the last entry, yet the role and final message id must come from the assistant
  // entry before it. No streaming target is set, so the item falls back to an id made from the
  // session's.
  const item = setUpEvents().events.buildSessionListItem(session);
  expect(item).toMatchObject({
    entries: [],
    legacyRouteHandles: ['E'],
    lastMessageRole: 'assistant',
    lastFinalMessageId: 'a',
    runtime: { streaming: { targetUuid: `streaming:${session.id}`, text: 'Hel' } },
  });
  // Searches the serialized item, so a leak at any depth fails, be it a key or the override's
  // value.
  expect(JSON.stringify(item)).not.toMatch(/secret|todoTaskId|runtimeBinding/);
});

test('a refresh takes metadata from disk and keeps the running turn', async () => {
  const { create, restart } = setUpStore();
  const session = await create({ name: 'On disk' });
  // Changed in memory only. The stored name must win and the label, never stored, must vanish,
  // while the running state and the count of 2 must survive.
  Object.assign(session, { name: 'Stale', label: 'stale', sessionState: 'running', compactionCount: 2 });
  refreshSessionInstanceFromDiscovery(session, await restart(session));
  expect(session).toMatchObject({
    name: 'On disk',
    label: undefined,
    sessionState: 'running',
    compactionCount: 2,
    messagesLoaded: true,
  });
});
