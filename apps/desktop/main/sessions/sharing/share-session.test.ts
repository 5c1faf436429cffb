/*
 * Tests sharing from the first link to its withdrawal, against a signed-in test account and a real
 * store, with pages fetched over HTTP. `setUp` builds a context of just the parts that sharing
 * uses, and `converse` has to run before a share can succeed, because a new session has no
 * transcript. Reloading through `restart` shows what was really written down and not merely held
 * in memory.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { SessionEvent } from '@ostral/core/sessions/session-event';
import { sessionLog } from '@ostral/shared/logging/logger';
import { assistantEntry, userEntry } from '@ostral/shared/sessions/entries.fixture';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { expect, test } from 'vitest';
import { startSignedInAccount } from '../../auth/account.fixture';
import { setLocalClaudeSdkRuntimeBinding } from '../../session-runtime/local/runtime-binding';
import { SessionEvents } from '../session-events';
import { SessionRegistry } from '../session-registry';
import { setUpStore, writeEngineTranscript } from '../store/store.fixture';
import { revokeShare, shareToViewer, updateShare, withdrawShare } from './share-session';

async function setUp() {
  const { backendFetch } = await startSignedInAccount();
  const { create, restart, service: store, workspace } = setUpStore();
  const session = await create({ name: 'Plans' });
  const pushed: SessionEvent[] = [];
  const events = new SessionEvents({ getPendingAuthRequests: () => [], log: sessionLog });
  // The single window is an array that records the pushed events in order.
  events.setWindowManager({ getSessionEventTargets: () => [(event) => pushed.push(event)] });
  const context = {
    sessions: new SessionRegistry([[session.id, session]]),
    store,
    events,
    services: { backendFetch },
    log: sessionLog,
  };
  function converse(answer = 'Here is the plan', ...steps: object[]): void {
    // Extra steps go between question and answer, where tool calls and their results belong.
    const rows = [userEntry('u', '<script>alert(1)</script>'), ...steps, assistantEntry('a', answer)];
    // The binding ties the session to the transcript just written; persisting it afterwards lets
    // the share find the conversation.
    setLocalClaudeSdkRuntimeBinding(session, {
      sdkSessionId: writeEngineTranscript(workspace.rootPath, rows),
      sdkCwd: workspace.rootPath,
    });
    store.persistSidecar(session);
  }
  return { context, session, pushed, converse, restart, backendFetch };
}

test('a session has one link however often it is shared, and the link dies when it is revoked', async () => {
  const { context, session, pushed, converse, restart } = await setUp();
  expect(await shareToViewer(context, session.id)).toEqual({
    success: false,
    error: 'Session file not found',
  });
  converse();

  // Emptied in place, because the window's callback holds on to this very array.
  pushed.length = 0;
  // Both calls start before either has a link, which is the case in which two links could arise.
  const results = await Promise.all([shareToViewer(context, session.id), shareToViewer(context, session.id)]);
  const url = (await restart(session)).sharedUrl ?? '';
  expect(results).toEqual([
    { success: true, url },
    { success: true, url },
  ]);
  // Only the first three events are fixed: busy, link, no longer busy.
  expect(pushed.slice(0, 3)).toMatchObject([
    { patch: { asyncOperationOngoing: true } },
    { patch: { sharedUrl: url } },
    { patch: { asyncOperationOngoing: false } },
  ]);
  const page = await (await fetch(url)).text();
  expect(page).toContain('Here is the plan');
  // The question's markup has to arrive as visible text.
  expect(page).toContain('&lt;script&gt;');

  expect(await revokeShare(context, session.id)).toEqual({ success: true });
  expect((await fetch(url)).status).toBe(404);
  expect((await restart(session)).sharedId).toBeUndefined();
});

test('a shared table has the rows that the chat shows from a file, and no more of it', async () => {
  const { context, session, converse } = await setUp();
  const rows = [{ pupil: 'Ada', mark: 1, note: 'secret' }];
  const folder = getSessionPath(session.workspace.rootPath, session.id);
  writeFileSync(join(folder, 'marks.json'), JSON.stringify({ rows }));
  // Only two of the three columns are named, so `note` must stay out of the page.
  const table = (src: string) =>
    `\`\`\`datatable\n${JSON.stringify({ src, columns: ['pupil', 'mark'] }, null, 2)}\n\`\`\``;
  converse(`The marks:\n\n${table('marks.json')}\n\n${table('gone.json')}`);
  await shareToViewer(context, session.id);
  const page = await (await fetch(session.sharedUrl!)).text();
  // The `s` flag lets the dot cross line breaks. The table whose file does not exist must still
  // appear, after the one with rows.
  expect(page).toMatch(/<td[^>]*>Ada<.*gone\.json/s);
  expect(page).not.toContain('secret');
});

test('the photos and pages that the agent has looked at do not make a chat too large to share', async () => {
  const { context, session, converse } = await setUp();
  // 13 Mi characters, used four times in the tool result's row: once in the photo, twice in the
  // text and once in `toolUseResult`, 52 Mi in all.
  const data = 'A'.repeat(13 * 1024 ** 2);
  const photo = { type: 'image' as const, source: { type: 'base64', media_type: 'image/jpeg', data } };
  converse('Marked.', assistantEntry('r', [{ type: 'tool_use', id: 't', name: 'Read', input: {} }]), {
    ...userEntry('p', [
      { type: 'tool_result', tool_use_id: 't', content: [photo, { type: 'text', text: `${data}${data}` }] },
    ]),
    toolUseResult: { type: 'image', file: { base64: data } },
  });
  expect(await shareToViewer(context, session.id)).toMatchObject({ success: true });
});

test('a share that the backend has lost is forgotten when it is revoked or updated', async () => {
  const { context, session, converse, backendFetch } = await setUp();
  converse();
  async function shareAndLose(): Promise<void> {
    await shareToViewer(context, session.id);
    // Deleting behind the session's back leaves it with an id that the backend no longer knows.
    await backendFetch(`/s/api/${session.sharedId}`, { method: 'DELETE' });
  }
  await shareAndLose();
  expect(await revokeShare(context, session.id)).toEqual({ success: true });

  await shareAndLose();
  expect(await updateShare(context, session.id)).toEqual({
    success: false,
    error: 'Shared session no longer exists',
  });
  // The failed update has already cleared the share, so there is nothing left to revoke.
  expect(await revokeShare(context, session.id)).toEqual({ success: false, error: 'Session not shared' });
});

test('a session is not deleted before its link is dead, also one that is just being made', async () => {
  const { context, session, converse } = await setUp();
  converse();
  // Deliberately not awaited, so that the withdrawal begins while the link is still being made.
  void shareToViewer(context, session.id);
  // Same sessions and store, but every request fails.
  const offline = { ...context, services: { backendFetch: () => Promise.reject(new Error('offline')) } };
  await expect(withdrawShare(offline, session.id)).rejects.toThrow('could not be taken down (offline)');
  await withdrawShare(context, session.id);
  expect((await fetch(session.sharedUrl!)).status).toBe(404);
  // Withdrawing again must pass without an error.
  await withdrawShare(context, session.id);
});
