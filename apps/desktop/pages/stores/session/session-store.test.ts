/*
 * Tests the session store against a main process that is faked, from the events and replies that
 * reach the window to the store's state, the requests sent and the route. `openWindow` connects
 * the event bridge and loads workspace "one", then hands back `push` for events and `sent` for the
 * requests recorded. Where timing matters, `heldAnswer` keeps a reply back until the test releases
 * it, and `settle` lets work under way proceed. Many checks compare by identity, because readers
 * of the store take a new object for a change.
 */
import { fail, ok } from '@ostral/contract/envelope';
import { effortLabel } from '@ostral/core/models/effort';
import type { PendingInput } from '@ostral/core/sessions/pending-input';
import type { SessionEvent, SessionUpdatePatch } from '@ostral/core/sessions/session-event';
import { describeEntriesChange } from '@ostral/core/transcript/entries-change';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import { renderHook } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { user } from '../../chat/transcript/transcript.fixture';
import { navigate, useLocation } from '../../routes/navigation';
import { appToast } from '../../ui/app-toast';
import { useFlushOnLeave } from '../../ui/use-flush-on-leave';
import { heldAnswer, installMainProcess, sessionRecord, settle } from '../main-process.fixture';
import { getWorkspaceId } from '../workspace/workspace-state';
import { workspaceStore } from '../workspace/workspace-store';
import { endPassingComposer, useOpeningChat } from './open-new-chat';
import { createSteadyReader, readSession, subscribeToSession } from './paced-session';
import { useSessionOptions } from './session-hooks';
import { hydrateWorkspace } from './session-loading';
import { useSessionStore } from './session-state';
import { sessionStore } from './session-store';
import { startChatWithMessage } from './start-chat';

/**
 * Read anew at each call, as a snapshot taken earlier does not follow later changes.
 */
const state = () => useSessionStore.getState();
const delta = (text: string): SessionEvent => ({
  type: 'text_delta',
  sessionId: 'a',
  targetUuid: 'u',
  delta: text,
});
const typeLastWords = () => sessionStore.setInput('a', 'Typed since');
/**
 * `keptAs` marks a file that the main process already keeps. A test that needs a file which exists
 * only in the window unsets it.
 */
const file = {
  type: 'text',
  name: 'a.txt',
  path: 'a.txt',
  mimeType: 'text/plain',
  size: 1,
  keptAs: 'k',
} as const;
const refuse = () => fail('internal', 'Not now');

/** A window on workspace "one", whose list holds the session "a" with a saved draft. */
async function openWindow(...[answers, members]: Parameters<typeof installMainProcess>) {
  // Does nothing until the event bridge registers its listener, which then takes this place.
  let push: (event: SessionEvent) => void = () => {};
  // The second handle lets tests reach the same session as "engine-a" and as "a".
  const record = sessionRecord('a', { legacyRouteHandles: ['engine-a'] });
  const main = installMainProcess(
    {
      'sessions.bootstrap': ({ workspaceId }) =>
        ok(
          workspaceId === 'one'
            ? { sessions: [record], drafts: { a: 'unsent' } }
            : { sessions: [], drafts: {} },
        ),
      'sessions.get': () => ok(record),
      ...answers,
    },
    {
      getWindowContext: async () => ({ workspaceId: 'one', route: '/home' }),
      // A switch leads to `/skills` unless a test says otherwise, so that route shows that the
      // window has followed the switch.
      switchWorkspace: async (workspaceId) => ({ workspaceId, route: '/skills' }),
      onSessionEvent(listener) {
        push = listener;
        return () => {};
      },
      ...members,
    },
  );
  // The bridge is connected before the workspace loads, so that no event is missed in between.
  // What it returns disconnects it when the test ends.
  onTestFinished(sessionStore.initEventBridge());
  await workspaceStore.reconcileFromMain();
  const errorToast = vi.spyOn(appToast, 'error');
  onTestFinished(() => errorToast.mockRestore());
  // `push` is copied here by value. Had the bridge not registered by now, tests would get the
  // function that does nothing.
  return { ...main, push, errorToast };
}

test('a delta changes neither the transcript nor anything that the list reads', async () => {
  const { push } = await openWindow();
  expect(useLocation.getState().route).toBe('/sessions');
  // Loaded by its old handle, while the deltas below name "a". Both must lead to one session.
  const loaded = await sessionStore.ensureSessionMessagesLoaded('engine-a');
  const before = state();
  push(delta('Hel'));
  push(delta('lo'));
  expect(sessionStore.getSession('a')?.runtime.streaming?.text).toBe('Hello');
  expect(sessionStore.getSession('a')?.entries).toBe(loaded?.entries);
  // `toBe` is the point here: a new map with equal contents would still make the list render
  // again.
  for (const key of ['meta', 'sessionIds', 'options', 'loadedSessions'] as const)
    expect(state()[key]).toBe(before[key]);
});

test('a chat hears of its first text at once, and of a burst of further deltas together', async () => {
  const { push } = await openWindow();
  await sessionStore.ensureSessionMessagesLoaded('a');
  const heard: (string | undefined)[] = [];
  onTestFinished(subscribeToSession('engine-a', () => heard.push(readSession('a')?.runtime.streaming?.text)));
  for (const text of ['a', 'b', 'c']) push(delta(text));
  // "b" and "c" came in the same turn and are not heard yet. They follow as one call with "abc",
  // never as "ab".
  expect(heard).toEqual(['a']);
  await expect.poll(() => heard).toEqual(['a', 'abc']);
});

test('the growth of a streaming text is no news to a reader of the whole session', async () => {
  const { push } = await openWindow();
  await sessionStore.ensureSessionMessagesLoaded('a');
  const read = createSteadyReader('a');
  const idle = read();
  push(delta('a'));
  const streaming = read();
  push(delta('b'));
  // The start of streaming is news and gives a new object. The second delta only lengthens the
  // text, so the reader keeps returning the object it gave before.
  expect(streaming).not.toBe(idle);
  expect(read()).toBe(streaming);
});

test('a long chat shows its end first, and a message that comes meanwhile is there once', async () => {
  const [first, second, late] = [user('1', 'First'), user('2', 'Second'), user('3', 'Late')];
  const get = heldAnswer();
  const main = await openWindow({ 'sessions.get': get.answer });
  const loading = sessionStore.ensureSessionMessagesLoaded('a');
  // The first request asks for a limited number of entries. Its reply is cut short, so it fills
  // `newestEntries` alone: `entries` stays empty and the session does not count as loaded.
  await get.release(ok({ ...sessionRecord('a', { entries: [second] }), isCutShort: true }));
  expect(sessionStore.getSession('a')).toMatchObject({ entries: [], newestEntries: [second] });
  expect(state().loadedSessions.has('a')).toBe(false);
  // Loading the list again must not throw away the end of the chat that is already on show.
  await hydrateWorkspace();
  expect(sessionStore.getSession('a')?.newestEntries).toEqual([second]);

  await expect.poll(() => main.sent('sessions.get')).toHaveLength(2);
  // Arrives while the full read is under way. The reply to that read lacks it, so a third request
  // has to follow before the load is complete.
  main.push({ type: 'transcript_entry', sessionId: 'a', entry: late });
  await get.release(ok(sessionRecord('a', { entries: [first, second] })));
  await get.release(ok(sessionRecord('a', { entries: [first, second, late] })));
  const loaded = await loading;
  expect(loaded?.entries).toEqual([first, second, late]);
  expect(loaded?.newestEntries).toBeUndefined();
  // The limit is on the first request only. Both later ones ask for the whole chat.
  expect(main.sent('sessions.get').map((params) => 'maxEntries' in params)).toEqual([true, false, false]);
});

test('a window opens at a long chat once its end is there, and does not fetch one of a workspace that it has left', async () => {
  const end = { ...sessionRecord('a', { entries: [user('1', 'Last')] }), isCutShort: true };
  // A read without `maxEntries` is never answered here, so the window could not open if it waited
  // for the whole chat.
  const main = await openWindow(
    { 'sessions.get': ({ maxEntries }) => (maxEntries ? ok(end) : new Promise(() => {})) },
    { getWindowContext: async () => ({ workspaceId: 'one', route: '/sessions/a' }) },
  );
  expect(useLocation.getState().route).toBe('/sessions/a');

  await workspaceStore.select('two');
  const before = main.sent('sessions.get').length;
  // Workspace "two" is shown by now. Asking for "a" costs one request and gives null, and no full
  // read follows.
  expect(await sessionStore.ensureSessionMessagesLoaded('a')).toBeNull();
  expect(main.sent('sessions.get')).toHaveLength(before + 1);
});

test('a message that is entered while its chat is being read goes out after that, before the next, and any other at once', async () => {
  const get = heldAnswer();
  const main = await openWindow({ 'sessions.get': get.answer });
  // Neither promise is awaited, since both sends wait for the load that the test is holding back.
  for (const message of ['First', 'Second']) void sessionStore.sendMessage('a', message);
  await settle();
  expect(main.sent('session.sendMessage')).toEqual([]);
  // The waiting messages are saved as a draft in the order they were entered, so their text is
  // stored even though nothing has been sent.
  expect(main.sent('session.setDraft').at(-1)).toMatchObject({
    text: expect.stringContaining('First\n\nSecond'),
  });
  await get.release(ok(sessionRecord('a')));
  expect(main.sent('session.sendMessage')).toMatchObject([{ message: 'First' }, { message: 'Second' }]);

  // The chat is loaded now, so the request must go out within this very call. That is why nothing
  // is awaited before the count.
  void sessionStore.sendMessage('a', 'Third');
  // At once, before the page has drawn anything.
  expect(main.sent('session.sendMessage')).toHaveLength(3);
});

test('a replacement keeps the entries that have not changed, and reloads a chat that lacks them', async () => {
  const [kept, live, stored] = [user('1', 'Kept'), user('2', 'Live'), user('3', 'Stored')];
  const main = await openWindow({ 'sessions.get': () => ok(sessionRecord('a', { entries: [kept, live] })) });
  await sessionStore.ensureSessionMessagesLoaded('a');
  // The change is described relative to `shown`, the entries that the window is assumed to hold.
  // It can be applied only while that assumption is true.
  const replace = (shown: SessionEntry[]) =>
    main.push({
      type: 'ostral_update',
      sessionId: 'a',
      patch: {
        kind: 'session_replaced',
        session: sessionRecord('a'),
        entries: describeEntriesChange(shown, [kept, stored]),
      },
    });
  replace([kept, live]);
  expect(sessionStore.getSession('a')?.entries).toEqual([kept, stored]);
  expect(main.sent('sessions.get')).toHaveLength(1);
  // Described against `[kept, live]` once more, though the window now holds `[kept, stored]`. The
  // change does not fit, so the chat is requested a second time.
  replace([kept, live]);
  expect(main.sent('sessions.get')).toHaveLength(2);
});

test('events for an unloaded session cause one load, and one more after it', async () => {
  const get = heldAnswer();
  const main = await openWindow({ 'sessions.get': get.answer });
  // All ten arrive before the first reply. They share one load, and because they came during it, a
  // single further load catches up: two requests, not ten.
  for (let count = 0; count < 10; count++) main.push(delta('x'));
  await get.release(ok(sessionRecord('a')));
  await get.release(ok(sessionRecord('a')));
  expect(main.sent('sessions.get')).toHaveLength(2);
});

// A failure says nothing about whether the session exists, so all is kept. A reply of null says
// that it is gone.
test.each([
  ['fails keeps', refuse(), true],
  ['finds nothing removes', ok(null), false],
])('a load that %s the session and its draft', async (_name, reply, kept) => {
  await openWindow({ 'sessions.get': () => reply });
  // Null in both cases, so the caller cannot tell them apart by the result. The state checked next
  // shows the difference.
  expect(await sessionStore.ensureSessionMessagesLoaded('a')).toBeNull();
  expect([state().sessionIds.includes('a'), state().drafts.has('a')]).toEqual([kept, kept]);
});

test('a chat that holds only a draft is deleted once the user agrees, and keeps it when that fails', async () => {
  // The user declines the first time and agrees the second, so one mock covers both halves of the
  // test.
  const showDeleteSessionConfirmation = vi.fn().mockResolvedValueOnce(false).mockResolvedValueOnce(true);
  const main = await openWindow({ 'sessions.delete': refuse }, { showDeleteSessionConfirmation });
  expect(await sessionStore.delete('a')).toBe(false);
  expect(main.sent('sessions.delete')).toEqual([]);
  // The user agrees, but the main process refuses. The draft must then survive in the window and
  // in storage, and one toast reports the failure.
  expect(await sessionStore.delete('a')).toBe(false);
  expect(main.sent('sessions.delete')).toHaveLength(1);
  expect(state().drafts.get('a')?.input).toBe('unsent');
  expect(main.sent('session.deleteDraft')).toEqual([]);
  expect(main.errorToast).toHaveBeenCalledOnce();
});

test('a chat whose only message still waits is not deleted unasked', async () => {
  // A pending input counts as content, although it is not part of the transcript. Deleting without
  // a question would lose it.
  const pendingInputs = [{ id: 'q', content: 'Sort my receipts', queuedAt: 1, isHeld: true }];
  const { runtime } = sessionRecord('b');
  const main = await openWindow(
    { 'sessions.get': () => ok(sessionRecord('b', { runtime: { ...runtime, pendingInputs } })) },
    { showDeleteSessionConfirmation: async () => false },
  );
  expect(await sessionStore.delete('b')).toBe(false);
  expect(main.sent('sessions.delete')).toEqual([]);
});

// The second row has no event kind, which makes the test switch workspace instead of pushing an
// event.
test.each([
  ['its session', 'session_deleted'],
  ['its workspace, in which alone "Go to chat" leads there', undefined],
] as const)('the toast of a browser wait outlasts other events, and goes with %s', async (_what, kind) => {
  const { push } = await openWindow({
    'sessions.get': () => {
      const screenshot = { src: '', alt: '' };
      const wait = { type: 'browser_wait_for_user', requestId: 'r', reason: 'Sign in', screenshot } as const;
      return ok(sessionRecord('a', { pendingUserActionRequests: [wait] }));
    },
  });
  const dismiss = vi.spyOn(appToast, 'dismiss');
  onTestFinished(() => dismiss.mockRestore());
  await sessionStore.ensureSessionMessagesLoaded('a');
  push(delta('Hel'));
  // The delta changes the session but not its open request, so the toast has to stay.
  expect(dismiss).not.toHaveBeenCalled();
  if (kind) push({ type: 'ostral_update', sessionId: 'a', patch: { kind } });
  else await workspaceStore.select('two');
  expect(dismiss).toHaveBeenCalledExactlyOnceWith('browser-wait-r');
});

test('a window shows what another has saved, but not in place of what is being typed', async () => {
  const saved = heldAnswer();
  const { push } = await openWindow({ 'session.setDraft': saved.answer });
  const change = (text: string) =>
    push({ type: 'ostral_update', sessionId: 'a', patch: { kind: 'draft', text } });
  // Nothing unsaved is in the field, so the text from the other window is taken over.
  change('Typed elsewhere');
  const files = [
    { type: 'text', name: 'a.txt', path: 'a.txt', mimeType: 'text/plain', size: 1, keptAs: 'f' },
  ] as const;
  push({ type: 'ostral_update', sessionId: 'a', patch: { kind: 'draft_files', files: [...files] } });
  expect(state().drafts.get('a')).toEqual({ input: 'Typed elsewhere', attachments: files });

  sessionStore.setInput('a', 'Typed');
  // Leaving the window starts the save of "Typed", whose reply is held. "Typed on" is entered
  // while that save is still on its way.
  window.dispatchEvent(new Event('blur'));
  sessionStore.setInput('a', 'Typed on');
  // The news of the window's own save comes back late. Taking it over would cut "Typed on" back to
  // "Typed".
  change('Typed');
  await saved.release(ok(null));
  expect(state().drafts.get('a')?.input).toBe('Typed on');
  window.dispatchEvent(new Event('blur'));
  // With the second save answered, nothing typed here is unsaved any more, so even an empty text
  // from elsewhere is accepted.
  await saved.release(ok(null));
  change('');
  expect(state().drafts.get('a')?.input).toBe('');
});

// What is typed here wins over what the main process joined, part by part. In the second row the
// event says "Fri", but the window has "Friday", which gives "unsent\n\nFriday". In the third the
// message is newer, and "Fri" is put after it.
test.each([
  ['nothing', {}, 'unsent\n\nFri'],
  ['the answer', { 'a/r/q': 'Friday' }, 'unsent\n\nFriday'],
  ['the message', { a: 'unsent, too' }, 'unsent, too\n\nFri'],
])('with %s being typed, the words in a question that goes are in the message', async (_, typed, message) => {
  const { push, sent } = await openWindow();
  const change = (sessionId: string, patch: SessionUpdatePatch) =>
    push({ type: 'ostral_update', sessionId, patch });
  change('a/r/q', { kind: 'draft', text: 'Fri' });
  for (const [id, text] of Object.entries(typed)) sessionStore.setInput(id, text);
  // `from` names the draft whose words have moved into the message. That draft must end up empty,
  // or the same words would exist twice.
  change('a', { kind: 'draft_joined', text: 'unsent\n\nFri', from: ['a/r/q'] });
  expect([state().drafts.get('a')?.input, state().drafts.get('a/r/q')?.input]).toEqual([message, '']);
  window.dispatchEvent(new Event('blur'));
  // With nothing typed, the main process already has the joined text and no save is needed.
  // Otherwise only the message is saved, as saving the answer would begin its draft again.
  const saved = Object.keys(typed).length > 0 ? [{ sessionId: 'a', text: message }] : [];
  expect(sent('session.setDraft')).toEqual(saved);
});

test('a chat that was told not to think says so', async () => {
  const { push } = await openWindow({ 'sessions.get': () => ok(sessionRecord('a', { effort: 'high' })) });
  await sessionStore.ensureSessionMessagesLoaded('a');
  // Null is a value of its own here, not a missing one. If it were skipped in the patch, the chat
  // would go on showing "high".
  push({
    type: 'ostral_update',
    sessionId: 'a',
    patch: { kind: 'metadata_basics', patch: { effort: null } },
  });
  const { result } = renderHook(() => useSessionOptions('a'));
  expect(effortLabel(result.current.effort)).toBe('No Thinking');
});

test('a workspace switch saves the draft and drops late replies', async () => {
  const get = heldAnswer();
  const main = await openWindow({ 'sessions.get': get.answer });
  // Starts a load of "a" that is still unanswered when the workspace changes.
  sessionStore.onNavigateToSession('a');
  sessionStore.setInput('a', 'h');
  sessionStore.setInput('a', 'hi');
  // Not awaited, so that the next check can show that the workspace id changes at once, before the
  // main process has replied.
  const switched = workspaceStore.select('two');
  // A chat that is begun now is begun there.
  expect(getWorkspaceId()).toBe('two');
  await switched;
  await get.release(ok(sessionRecord('a')));
  // Two changes in quick succession lead to one save, with the later text. The late reply about
  // "a" leaves no session in the new workspace.
  expect(main.sent('session.setDraft')).toEqual([{ sessionId: 'a', text: 'hi' }]);
  expect(state().sessions.size).toBe(0);
  expect(useLocation.getState().route).toBe('/skills');
});

test('a user who opens something while the window moves to another workspace stays there', async () => {
  const list = heldAnswer();
  const empty = ok({ sessions: [], drafts: {} });
  // The first list opens the window and the second, which is held, belongs to the switch. That
  // leaves time for the user to go elsewhere.
  const answers = [() => empty, list.answer];
  await openWindow({ 'sessions.bootstrap': () => answers.shift()?.() ?? empty });
  const switched = workspaceStore.select('two');
  await settle();
  navigate({ kind: 'memory' });
  await list.release(empty);
  await switched;
  // Without regard for the user's own step, the switch would have ended at `/skills`.
  expect(useLocation.getState().route).toBe('/memory');
});

test('a fork shows itself, but not to a user who is in another chat by then', async () => {
  const fork = heldAnswer();
  await openWindow({ 'sessions.update': fork.answer });
  // Each row gives the new session, where the user goes while the fork is pending, and the chat
  // shown at the end. Only the second user moves away, and so stays in "a".
  for (const [id, visited, shown] of [
    ['b', undefined, 'b'],
    ['c', 'a', 'a'],
  ] as const) {
    const forked = sessionStore.forkAtMessage('a', 'u');
    if (visited) navigate({ kind: 'session', sessionId: visited });
    await fork.release(ok(sessionRecord(id)));
    await forked;
    expect(useLocation.getState().route).toBe(`/sessions/${shown}`);
  }
});

test('a draft that could not be saved outlives a look at another workspace, and is saved before the page goes', async () => {
  // Two saves are refused. Emptying the array later makes the following ones succeed.
  const answers = [refuse(), refuse()];
  const main = await openWindow({ 'session.setDraft': () => answers.shift() ?? ok(null) });
  sessionStore.setInput('a', 'hi');
  await workspaceStore.select('two');
  await workspaceStore.select('one');
  // The list still delivers "unsent" for this session, so "hi" can only come from what the window
  // held on to.
  await expect.poll(() => state().drafts.get('a')?.input).toBe('hi');
  answers.length = 0;
  window.dispatchEvent(new Event('beforeunload'));
  await settle();
  expect(main.sent('session.setDraft').at(-1)).toEqual({ sessionId: 'a', text: 'hi' });
});

test('a refused send is a failure, and a chat that it was to start keeps the text', async () => {
  const main = await openWindow({
    'session.sendMessage': refuse,
    'sessions.create': () => ok(sessionRecord('b')),
  });
  expect(await sessionStore.sendMessage('a', 'Hello')).toBe(false);
  expect(main.errorToast).toHaveBeenCalledWith('Failed to send message', { description: 'Not now' });
  // The chat "b" has been created by the time its first message is refused. The text goes into its
  // draft, and the caller still gets the error.
  await expect(startChatWithMessage('one', 'Begin')).rejects.toThrow('Not now');
  expect(state().drafts.get('b')?.input).toBe('Begin');
});

test('each press opens a chat, which gets what was written since, also once another is shown', async () => {
  const create = heldAnswer();
  const main = await openWindow({ 'sessions.create': create.answer });
  const shown = () => useOpeningChat.getState().shown!;
  // Replaces the draft of the composer shown at that moment, after its message was sent. These
  // words belong to the new chat but not to that message.
  const write = (text: string) => {
    shown().draft = { ...shown().draft, input: text };
  };
  for (const name of ['former', 'latter']) {
    void sessionStore.openNewChat();
    void shown().send(`Sent in ${name}`);
    write(`Left in ${name}`);
  }
  const passing = shown();
  await create.release(ok(sessionRecord('former')));
  // The first chat gets its own words although the second composer is on show, and the route does
  // not move to it.
  expect(state().drafts.get('former')?.input).toBe('Left in former');
  expect(useLocation.getState().route).toBe('/sessions');
  await create.release(ok(sessionRecord('latter')));
  expect(useLocation.getState().route).toBe('/sessions/latter');
  expect(main.sent('session.sendMessage')).toMatchObject([
    { sessionId: 'former', message: 'Sent in former' },
    { sessionId: 'latter', message: 'Sent in latter' },
  ]);

  // The passing composer stays after its chat exists, until the chat's own one takes over. What is
  // typed meanwhile must still reach the chat.
  expect(shown()).toBe(passing);
  write('Typed until its own composer is there');
  endPassingComposer();
  // An attachment that reaches the old composer after its end is passed on to the draft of
  // "latter".
  passing.addAttachment(file);
  expect(state().drafts.get('latter')).toEqual({
    input: 'Typed until its own composer is there',
    attachments: [file],
  });
});

test('what was written in new chats that could not be created is in the next one', async () => {
  const create = heldAnswer();
  await openWindow({ 'sessions.create': create.answer });
  const shown = () => useOpeningChat.getState().shown;
  for (const text of ['One', 'Two']) {
    void sessionStore.openNewChat();
    void shown()?.send(text);
  }
  // Both creations fail, so there is no session whose draft could take the texts. They wait, in
  // the order written, for the next new chat.
  for (const _press of ['One', 'Two']) await create.release(refuse());
  expect(shown()).toBeUndefined();
  void sessionStore.openNewChat();
  expect(shown()?.draft.input).toBe('One\n\nTwo');
  endPassingComposer();
});

test('no message overtakes an earlier one, whose files may still be on their way', async () => {
  // One promise stands for both files, so resolving it once completes the storing for "First" and
  // "Third" together.
  const stored = Promise.withResolvers<StoredAttachment>();
  const storeAttachment = vi.fn(() => stored.promise);
  const main = await openWindow(
    { 'sessions.create': () => ok(sessionRecord('new')), 'session.sendMessage': heldAnswer().answer },
    { storeAttachment },
  );
  void sessionStore.openNewChat();
  void useOpeningChat.getState().shown?.send('First', { attachments: [file] });
  void useOpeningChat.getState().shown?.send('Second');
  await settle();
  void sessionStore.sendMessage('new', 'Third', { attachments: [file] });
  await settle();
  // "Second" has no file of its own, yet it waits as well, because "First" is still waiting for
  // its file.
  expect(main.sent('session.sendMessage')).toEqual([]);
  // The window may move to another workspace, which would get a file that is stored later.
  expect(storeAttachment).toHaveBeenCalledTimes(2);
  // The page may end before they are sent.
  expect(main.sent('session.setDraft').at(-1)).toMatchObject({ text: 'First\n\nSecond\n\nThird' });
  const files = [{ name: 'a.txt' }, { name: 'a.txt' }];
  expect(main.sent('session.setDraftFiles').at(-1)).toMatchObject({ files });
  stored.resolve({ ...file, id: 'f', storedPath: '/a.txt', wasResized: false });
  await settle();
  // The replies to `session.sendMessage` are never released here. The order therefore comes from
  // when the requests go out, not from waiting for each answer.
  expect(main.sent('session.sendMessage').map(({ message }) => message)).toEqual([
    'First',
    'Second',
    'Third',
  ]);
  // The three messages shared one saved draft, which is deleted once.
  expect(main.sent('session.deleteDraft')).toHaveLength(1);
});

test('a new chat keeps what was typed for it, and does not show in the workspace that the user has gone on to', async () => {
  const creation = heldAnswer();
  const main = await openWindow({ 'sessions.create': creation.answer });
  navigate('/skills');
  void sessionStore.openNewChat();
  useOpeningChat.getState().shown!.draft = { input: 'For one', attachments: [] };
  await workspaceStore.select('two');
  expect(useOpeningChat.getState().shown).toBeUndefined();
  // The reply comes when workspace "two" is already shown. The route must not change, but the text
  // typed for the new chat still has to be saved under its id.
  await creation.release(ok(sessionRecord('new')));
  expect(useLocation.getState().route).toBe('/skills');
  window.dispatchEvent(new Event('blur'));
  expect(main.sent('session.setDraft').at(-1)).toEqual({ sessionId: 'new', text: 'For one' });
});

test('a message whose files are still being stored at a stop is given back', async () => {
  const stored = Promise.withResolvers<StoredAttachment>();
  const main = await openWindow({}, { storeAttachment: () => stored.promise });
  const sent = sessionStore.sendMessage('a', 'Then push', { attachments: [file] });
  // Cancelling while the file is still being stored also ends the send that waits for it. Storing
  // succeeds afterwards, but the message must not go out.
  await sessionStore.cancelProcessing('a');
  stored.resolve({ ...file, id: 'f', storedPath: '/a.txt', wasResized: false });
  expect(await sent).toBe(false);
  expect(main.sent('session.sendMessage')).toEqual([]);
});

test('what is typed while files are stored stays saved, also when the window moves to another workspace', async () => {
  const stored = Promise.withResolvers<StoredAttachment>();
  const main = await openWindow({}, { storeAttachment: () => stored.promise });
  const sent = sessionStore.sendMessage('a', 'First', { attachments: [file] });
  typeLastWords();
  await workspaceStore.select('two');
  stored.resolve({ ...file, id: 'f', storedPath: '/a.txt', wasResized: false });
  await sent;
  // The send completes after the switch. It must not delete the saved draft, which by then holds
  // words typed after the message.
  expect(main.sent('session.setDraft').at(-1)).toEqual({ sessionId: 'a', text: 'Typed since' });
  expect(main.sent('session.deleteDraft')).toEqual([]);
});

test('what arrives for a chat of the workspace that was left joins its draft, and a waiting message does not', async () => {
  const stored = Promise.withResolvers<StoredAttachment>();
  // What the main process could not keep is nowhere else.
  const main = await openWindow({}, { storeAttachment: () => stored.promise });
  const unkept = { ...file, keptAs: undefined };
  sessionStore.setAttachments('a', [unkept]);
  await workspaceStore.select('two');
  // Both changes concern "a" while "two" is shown. They are kept for its return and applied to the
  // draft from the list: "unsent" becomes "unsent and dictated".
  sessionStore.changeInput('a', (input) => `${input} and dictated`);
  sessionStore.addAttachment('a', unkept);
  await workspaceStore.select('one');
  expect(main.sent('session.setDraft').at(-1)).toEqual({ sessionId: 'a', text: 'unsent and dictated' });
  expect(state().drafts.get('a')?.attachments).toEqual([unkept, unkept]);

  // Without a list, the attachments are cleared, so the second half starts with none.
  sessionStore.setAttachments('a');
  void sessionStore.sendMessage('a', 'unsent', { attachments: [file] });
  typeLastWords();
  await workspaceStore.select('two');
  await workspaceStore.select('one');
  // "unsent" is on its way as a message. If it joined the draft on the return, the user would have
  // it there and in the chat.
  expect(state().drafts.get('a')?.input).toBe('Typed since');
  stored.reject(new Error('Disk full'));
  await settle();
});

test("a message that is held back gives way to another chat's, and is in its own draft again", async () => {
  const main = await openWindow({
    'session.dismissPreconditionFailure': () => ok({ message: '[skill:held-back]', files: [file] }),
  });
  const missing = {
    pendingInputId: 'q',
    skillSlugs: ['s'],
    missingSlugs: ['gmail'],
    missingCapabilities: [],
  };
  // Only one failure is held at a time. The one for "b" displaces that for "a", which is then
  // dismissed so that its message returns to the draft of "a".
  for (const sessionId of ['a', 'b'])
    main.push({
      type: 'ostral_update',
      sessionId,
      patch: { kind: 'skill_precondition_failed', ...missing },
    });
  await settle();
  expect(main.sent('session.dismissPreconditionFailure')).toMatchObject([{ sessionId: 'a' }]);
  // The message comes back as `[skill:held-back]`, but the field shows the form in which a user
  // types it, `/held-back`.
  expect(state().drafts.get('a')).toEqual({
    input: expect.stringContaining('/held-back'),
    attachments: [file],
  });
  expect(state().preconditionFailure?.sessionId).toBe('b');

  const held = { id: 'q', content: 'Held', queuedAt: 1, isHeld: true };
  const push = (pendingInputs: PendingInput[]) =>
    main.push({ type: 'ostral_update', sessionId: 'b', patch: { kind: 'pending_inputs', pendingInputs } });
  // The failure refers to pending input "q". As long as that is still held, a new list of pending
  // inputs changes nothing.
  push([held]);
  expect(state().preconditionFailure).not.toBeNull();
  // The user has run it from another window.
  push([{ ...held, isHeld: undefined }]);
  expect(state().preconditionFailure).toBeNull();
});

test('a refused message goes in front of what is being typed, and one that is left without content is refused', async () => {
  const main = await openWindow(undefined, {
    storeAttachment: () => Promise.reject(new Error('Disk full')),
  });
  // The text is blank and the only file cannot be stored, so nothing would be left to send.
  expect(await sessionStore.sendMessage('a', ' ', { attachments: [file] })).toBe(false);
  expect(main.sent('session.sendMessage')).toEqual([]);

  // The field hands over its text only after a pause.
  onTestFinished(renderHook(() => useFlushOnLeave(typeLastWords)).unmount);
  // The words still in the field are fetched before the refused message is put in front. Otherwise
  // "Typed since" would be missing, or would overwrite the message later.
  sessionStore.returnToDraft('a', 'Refused', [file]);
  expect(state().drafts.get('a')).toEqual({ input: 'Refused\n\nTyped since', attachments: [file] });
  // The field hands over its text here as well, which replaces the whole input with "Typed since"
  // before the change is applied to it.
  sessionStore.changeInput('a', (input) => `${input}, then dictated`);
  expect(state().drafts.get('a')?.input).toBe('Typed since, then dictated');
});

test('a send carries its badges, ultrathink once, and the attachments that could be stored; the others stay', async () => {
  const main = await openWindow(undefined, {
    async storeAttachment(_sessionId, file) {
      if (file.name === 'bad') throw new Error('Disk full');
      return { ...file, id: file.name, storedPath: `/stored/${file.name}` };
    },
  });
  const attachments = ['bad', 'good'].map((name) => ({ ...file, name }));
  sessionStore.updateOptions('a', { ultrathinkEnabled: true });
  await sessionStore.sendMessage('a', '/COMPACT now', { attachments });
  // Only the file that failed returns to the draft. The message goes out with "good" and names
  // "bad" in `missingFiles`.
  expect(state().drafts.get('a')?.attachments).toEqual([{ ...file, name: 'bad' }]);
  await sessionStore.sendMessage('a', 'Read the plan at /p/x.md and execute it.');
  await settle();
  expect(main.errorToast).toHaveBeenCalledWith(
    'Could not attach file',
    expect.objectContaining({ description: 'bad: Disk full' }),
  );
  // `/COMPACT` takes up characters 0 to 8 and is recognised despite its capitals. In the second
  // message "Read the plan at " is 17 characters long, so the badge for the path starts at 17.
  // Ultrathink applied to the first send and is off again for the second.
  expect(main.sent('session.sendMessage')).toMatchObject([
    {
      storedAttachments: [{ storedPath: '/stored/good' }],
      options: { ultrathinkEnabled: true, badges: [{ start: 0, end: 8 }], missingFiles: ['bad'] },
    },
    { options: { ultrathinkEnabled: false, badges: [{ label: 'x.md', start: 17 }] } },
  ]);
});
