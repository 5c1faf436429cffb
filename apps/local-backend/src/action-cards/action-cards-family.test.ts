/*
 * Tests action cards through the backend's HTTP routes, and looks into the database where an
 * answer cannot show what was stored. All tests but the last start from one pending card and drive
 * it by status changes, edits or uploads. A card cannot jump from pending to executed, so tests of
 * a finished send pass through `executing` first.
 */
import { randomUUID } from 'node:crypto';
import { startLoopbackApp } from '@ostral/testkit/connected-app';
import { startSignedInBackend } from '@ostral/testkit/local-backend';
import { expect, onTestFinished, test } from 'vitest';
import { z } from 'zod';

const WAKES = '/api/v1/scheduled-task-dispatches/session-wakes';

/**
 * Parsing fails the test at once when the answer has another shape, such as an error without
 * `data`.
 */
async function dataOf<Data>(response: Response, schema: z.ZodType<Data>): Promise<Data> {
  return z.object({ data: schema }).parse(await response.json()).data;
}

async function startWithCard(kind = 'gmail_send') {
  const backend = await startSignedInBackend();
  const { workspaceId } = backend;
  const id = randomUUID();
  // The word "private" is what the first test later searches for in the stored events.
  const payload = { status: 'pending', params: { message: 'A private word' }, accountSlug: 'gmail' };
  await backend.send('POST', '/api/v1/action-cards', {
    workspaceId,
    id,
    sessionId: 's1',
    kind,
    payload,
  });
  const post = (path: string, body: object) =>
    backend.send('POST', `/api/v1/action-cards/${id}/${path}`, { workspaceId, ...body });
  // `rest` lands in the payload beside the status, which is how a test hands over a `sendError` or
  // a `sendResult`. Only the HTTP status comes back.
  const setStatus = async (status: string, rest = {}) =>
    (await post('status', { payload: { status, ...rest } })).status;
  return { backend, workspaceId, id, post, setStatus };
}

test('a card moves only along its status machine, and its text is not stored in the clear', async () => {
  const { backend, post, setStatus } = await startWithCard();
  expect(await setStatus('executed')).toBe(409);
  // Repeating the current status is accepted, not treated as a conflict.
  expect([await setStatus('executing'), await setStatus('executing')]).toEqual([200, 200]);
  expect((await post('edits', { payload: { params: {} } })).status).toBe(409);
  // The order matters: the two refused calls must leave the card in `executing`, or the last one
  // could not succeed. A bare `failed`, without the `sendError` that other tests give, is answered
  // with 400 and not 409.
  expect([await setStatus('dismissed'), await setStatus('failed'), await setStatus('executed')]).toEqual([
    409, 400, 200,
  ]);
  expect(await setStatus('executing')).toBe(409);

  const events = backend.context.db.all<{ payload: string; sealed: Uint8Array | null }>(
    'SELECT * FROM action_card_events',
  );
  // Joins the plain column and the sealed bytes, read as text, so the word would be found in
  // either. A null `sealed` counts as empty.
  expect(events.map(({ payload, sealed }) => payload + Buffer.from(sealed ?? [])).join()).not.toContain(
    'private',
  );
});

test('a card keeps its latest text alone, and the account that an earlier edit chose', async () => {
  const { backend, post } = await startWithCard();
  await post('edits', { payload: { params: { message: 'Dear' }, accountSlug: 'outlook' } });
  // This edit names no account, so the `outlook` expected below must be carried over from the edit
  // before it, while the message is replaced.
  const { current } = await dataOf(
    await post('edits', { payload: { params: { message: 'Dear Bo' } } }),
    z.object({ current: z.looseObject({ latestEventCreatedAt: z.string() }) }),
  );
  const changedAt = current.latestEventCreatedAt;
  expect(current).toMatchObject({ params: { message: 'Dear Bo' }, accountSlug: 'outlook', changedAt });
  // One creation and two edits leave two rows, because the second edit takes the place of the
  // first.
  expect(backend.context.db.all('SELECT type FROM action_card_events')).toEqual([
    { type: 'created' },
    { type: 'params_edited' },
  ]);
});

// Each row pairs a send error with what an edit of the message leaves. The first two share a class
// but differ in outcome, so the vendor's message counts too: "Invalid recipient" makes the card
// pending again, while "Try later" is kept as `outcome_unknown`.
test.each([
  [
    { class: 'vendor_rejected', message: 'Invalid recipient' },
    { status: 'pending', sendError: null },
  ],
  [
    { class: 'vendor_rejected', message: 'Try later' },
    { status: 'failed', sendError: { class: 'outcome_unknown' } },
  ],
  [{ class: 'auth_revoked' }, { status: 'failed', sendError: { class: 'auth_revoked' } }],
  [{ class: 'not_delivered' }, { status: 'failed', sendError: { class: 'not_delivered' } }],
])('of %j, a change of the draft leaves %j', async (sendError, left) => {
  const { post, setStatus } = await startWithCard();
  await setStatus('executing');
  await setStatus('failed', { sendError });
  const edit = async (params: object) => (await post('edits', { payload: { params } })).json();
  expect(await edit({ message: 'Better' })).toMatchObject({ data: { current: left } });
  // Addressed to somebody else.
  const readdressed =
    left.sendError?.class === 'not_delivered' ? { status: 'pending', sendError: null } : left;
  // Only the `not_delivered` row changes here: new text left it failed, but a new `sendAs` makes
  // it pending and clears the error.
  expect(await edit({ sendAs: 'imessage' })).toMatchObject({ data: { current: readdressed } });
});

test('a mail that may have gone out still may have once it is dismissed', async () => {
  const { post, setStatus } = await startWithCard();
  const sendError = { class: 'outcome_unknown' };
  await setStatus('executing');
  await setStatus('failed', { sendError });
  // Uses `post` because the body is checked, not just the status. Dismissal is allowed from
  // `failed`, though the first test sees it refused from `executing`.
  const dismissed = await post('status', { payload: { status: 'dismissed' } });
  expect(await dismissed.json()).toMatchObject({ data: { current: { sendError } } });
});

test('an upload slot takes exactly its length, once, and only an uploaded file can be committed', async () => {
  const { post } = await startWithCard();
  const file = { filename: 'a.txt', mimeType: 'text/plain', sizeBytes: 4 };
  // Each call asks for a separate slot for the same four-byte file.
  const newSlot = async () =>
    (
      await dataOf(
        await post('attachments', file),
        z.object({ slot: z.object({ uploadUrl: z.string(), ref: z.unknown() }) }),
      )
    ).slot;
  const put = async (url: string, body: string) => (await fetch(url, { method: 'PUT', body })).status;

  const [short, good] = [await newSlot(), await newSlot()];
  // Three bytes against the announced four.
  expect(await put(short.uploadUrl, 'abc')).toBe(400);
  // The refused upload must not count as a file, so its ref cannot be committed.
  expect((await post('attachments/commit', { op: 'add', ref: short.ref })).status).toBe(404);
  // "evil" also has four bytes, so its 404 shows that the slot is used up, not that the length was
  // wrong.
  expect([await put(good.uploadUrl, 'abcd'), await put(good.uploadUrl, 'evil')]).toEqual([200, 404]);
  expect((await post('attachments/commit', { op: 'add', ref: good.ref })).status).toBe(200);
});

test.each([
  ['gmail_send', 'reply', { sendResult: { threadId: 't1' } }],
  ['gmail_send', 'timeout', { sendResult: { threadId: 't1' } }],
  // Names no thread.
  ['imessage_send', 'timeout', {}],
])('after a %s, a %s becomes one wake of the session', async (kind, outcome, sent) => {
  const { backend, workspaceId, id, setStatus } = await startWithCard(kind);
  await setStatus('executing');
  await setStatus('executed', sent);
  // No clock is moved: the query names the moment to ask about, `hours` from now at 3,600,000
  // milliseconds each.
  const due = async (hours: number) =>
    dataOf(
      await backend.fetch(`${WAKES}/due?now=${new Date(Date.now() + hours * 3_600_000).toISOString()}`),
      z.array(z.looseObject({ id: z.string() })),
    );
  // Nothing is due after eleven hours, and the timeout rows expect a wake at thirteen, so the
  // waiting time must end in between.
  expect(await due(11)).toEqual([]);

  // The reply finds its card by thread `t1`, the one given in `sendResult`.
  if (outcome === 'reply')
    await backend.send('POST', '/api/v1/action-cards/replies', {
      workspaceId,
      threadId: 't1',
      body: 'Gladly',
    });
  // Thirteen hours is past the waiting time in the reply case as well, so the single expected wake
  // also shows that a reply rules out a timeout.
  const wakes = await due(13);
  expect(wakes).toMatchObject([
    { workspaceId, sessionId: 's1', cardId: expect.stringContaining(id), outcome, body: expect.any(String) },
  ]);
  // Asked the same question again, the backend must not hand out a wake that is marked.
  await backend.send('POST', `${WAKES}/${wakes[0]?.id}/mark-dispatched?workspaceId=${workspaceId}`);
  expect(await due(13)).toEqual([]);
});

test("the agent cannot call a card's send tool itself", async () => {
  const backend = await startSignedInBackend();
  const gmail = await startLoopbackApp(backend.context.dataDir, { slug: 'gmail' });
  onTestFinished(() => gmail.close());
  await backend.send('POST', '/api/v1/connect', { workspaceId: backend.workspaceId, slug: 'gmail' });
  const call = { jsonrpc: '2.0', id: 1, method: 'tools/call', params: { name: 'gmail_send_message' } };
  // The call is tried alone, in a batch and with null arguments, so that neither the wrapping nor
  // an odd body gets around the check. The batch too is answered with one error object, not an
  // array.
  for (const body of [call, [call], { ...call, params: { ...call.params, arguments: null } }]) {
    const answer = await backend.send('POST', `/mcp/${backend.workspaceId}/gmail`, body);
    expect(await answer.json()).toMatchObject({ error: { code: 'approval_required' } });
  }
});
