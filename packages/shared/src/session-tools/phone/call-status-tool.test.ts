/*
 * These tests run phone calls end to end over loopback servers, in the two ways a provider can
 * place them. The managed way goes from a session's backend fetch through the backend to an
 * upstream, and the local way goes straight to the server with the user's own key. Answers are
 * queued in advance and used in order, and the requests that arrived are then compared with what
 * was expected. What matters most is that a call with an unclear outcome is told apart from one
 * that failed, and that no request is sent twice.
 */
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { saveConfig } from '../../config/config-file';
import { reconcileLocalVapiSelection } from '../../config/phone-settings';
import { createLocalVapiProvider } from '../../phone/local-vapi-provider';
import { createConfiguredProvider } from '../../phone/providers';
import { setStoredVapiApiKey } from '../../phone/vapi-api-key';
import { getSessionBackendFetch } from '../session-scoped-tool-callbacks';
import { openEgressSession, startUpstream } from '../session-tools.fixture';

const REQUEST = { phoneNumber: '+14155550123', task: 'Book a table' };

// Every test starts from this same config, whatever the one before it saved.
beforeEach(() => saveConfig({ workspaces: [], defaultWorkspaceId: null, phoneCallsEnabled: true }));

test('a managed call is placed and followed through the backend', async () => {
  const { call, sessionId, upstream, backend } = await openEgressSession();
  // The first answer serves the placing and the second the status request, so their order must
  // follow the calls below.
  upstream.answer(
    { callId: 'c-1' },
    { callId: 'c-1', status: 'ended', durationSeconds: 0, cost: 0.1234, summary: 'Booked' },
  );
  const provider = createConfiguredProvider(getSessionBackendFetch(sessionId));

  expect(await provider.placeCall(REQUEST)).toEqual({ ok: true, data: { callId: 'c-1' } });
  // The blanks around the ID are trimmed before the request, as the path /call/c-1 below confirms.
  // A duration of 0 is still printed, and a cost of 0.1234 is rounded to $0.12.
  expect((await call('vapi_call_status', { callId: ' c-1 ' })).text).toBe(
    'Status: ended\nDuration: 0s\nCost: $0.12\n\nSummary:\nBooked',
  );
  expect(upstream.seen).toMatchObject([{ path: '/call', body: REQUEST }, { path: '/call/c-1' }]);
  // With its upstreams taken away the backend still answers, so the provider can say what is wrong
  // instead of reporting a broken connection.
  backend.setUpstreams({});
  expect(await provider.placeCall(REQUEST)).toMatchObject({
    code: 'upstream',
    message: expect.stringContaining('not set up'),
  });
  expect(await createConfiguredProvider(null).placeCall(REQUEST)).toMatchObject({ code: 'missing_key' });
});

test('a managed call whose connection breaks, before or behind the backend, may have been placed', async () => {
  // The connection breaks in one of two ways. Most paths lose the socket before any answer; those
  // under /half get status 200 and 11 of the 100 promised bytes first, so the break comes while
  // the body is being read.
  const broken = await startLoopbackServer((request, response) => {
    if (!request.url?.startsWith('/half')) return void request.socket.destroy();
    response.writeHead(200, { 'Content-Length': '100' }).write('{"ok":true,', () => request.socket.destroy());
  });
  onTestFinished(broken.close);
  const behind = await openEgressSession();
  // Here the backend itself can be reached, and it is the connection behind it that breaks.
  behind.backend.setUpstreams({ calls: { url: broken.url } });
  expect(
    await createConfiguredProvider(getSessionBackendFetch(behind.sessionId)).placeCall(REQUEST),
  ).toMatchObject({
    code: 'timeout',
  });

  // Now the provider's own connection breaks, once before the headers and once in the middle of
  // the body. Both must give 'timeout', since the request may already have had its effect.
  for (const base of [broken.url, `${broken.url}/half`]) {
    const provider = createConfiguredProvider((path, init) => fetch(base + path, init));
    expect(await provider.placeCall(REQUEST)).toMatchObject({ code: 'timeout' });
  }
});

test("a call on the user's own account needs its setup, and is never repeated", async () => {
  const vapi = await startUpstream();
  const provider = createLocalVapiProvider(vapi.url);
  await setStoredVapiApiKey('own-key');
  // A key alone is not enough: without a selected phone number and assistant the call is refused
  // before a request goes out. The count of four below would be five otherwise.
  expect(await provider.placeCall(REQUEST)).toMatchObject({
    message: expect.stringContaining('setup is incomplete'),
  });
  reconcileLocalVapiSelection({ phoneNumberIds: ['p'], assistantIds: ['a'] });
  // Three answers are queued for four requests, so the last placeCall finds none and fails.
  vapi.answer(
    { id: 'c-2' },
    {
      startedAt: '2030-01-01T00:00:00Z',
      endedAt: '2030-01-01T00:01:01Z',
      artifact: { transcript: ' Hi ' },
      analysis: [],
    },
    new Response('', { status: 404 }),
  );

  expect(await provider.placeCall(REQUEST)).toEqual({ ok: true, data: { callId: 'c-2', status: 'created' } });
  // The 61 seconds come from the two timestamps, and the transcript is trimmed. An analysis of the
  // wrong shape, here a list, adds no summary and does not make the call fail.
  expect(await provider.getCallStatus('c-2')).toEqual({
    ok: true,
    data: { callId: 'c-2', durationSeconds: 61, transcript: 'Hi' },
  });
  expect(await provider.getCallStatus('gone')).toMatchObject({ code: 'not_found' });
  expect(await provider.placeCall(REQUEST)).toMatchObject({ code: 'upstream' });
  // Two placings and two status requests make four. A fifth would mean that the failed placing was
  // tried again, which could ring somebody twice.
  expect(vapi.seen).toHaveLength(4);
  expect(vapi.seen[0]).toEqual({
    path: '/call',
    key: 'Bearer own-key',
    body: {
      phoneNumberId: 'p',
      assistantId: 'a',
      customer: { number: REQUEST.phoneNumber },
      assistantOverrides: { variableValues: { task: REQUEST.task, context: '' } },
    },
  });
});
