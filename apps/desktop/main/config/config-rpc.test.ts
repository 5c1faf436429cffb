import type { RequestListener } from 'node:http';
import { getLocalVapiSelection } from '@ostral/shared/config/phone-settings';
import { setUpWorkspace } from '@ostral/shared/workspaces/workspace.fixture';
import { startSignedInBackend } from '@ostral/testkit/local-backend';
import { readBody, startLoopbackServer } from '@ostral/testkit/loopback-server';
import { expect, onTestFinished, test } from 'vitest';
import { createConfigRpcs } from './config-rpc';
import { createVapiRpcs } from './vapi-rpc';

const recording = { audioBuffer: new TextEncoder().encode('sound'), mimeType: 'audio/ogg;codecs=opus' };

async function serve(listener: RequestListener): Promise<string> {
  const server = await startLoopbackServer(listener);
  onTestFinished(() => server.close());
  return server.url;
}

test('a recording reaches the speech service, and without one the error says what to set', async () => {
  const backend = await startSignedInBackend();
  const transcribe = () =>
    createConfigRpcs({ backendFetch: backend.fetch })['config.transcribeDictation'](recording);
  await expect(transcribe()).rejects.toThrow(/\(501\): Transcription is not set up. Add "speech"/);

  const url = await serve(async (request, response) => {
    expect(request.headers.authorization).toBeUndefined();
    response.end(JSON.stringify({ text: String(await readBody(request)) }));
  });
  backend.setUpstreams({ speech: { url } });
  expect(await transcribe()).toMatchObject({
    data: { text: expect.stringMatching(/dictation\.ogg.*sound/s) },
  });
});

test.each([
  [422, 'Bad audio', 'No speech detected. Please try again.'],
  [
    400,
    '{"ok":false,"error":{"code":"vendor/no-speech-detected","message":"x"}}',
    'No speech detected. Please try again.',
  ],
  [500, '{"ok":false,"error":{"code":"broken"}}', 'Dictation transcription failed (500): broken'],
  [200, '<html>', 'Dictation transcription failed'],
])('the answer %i %s fails the dictation', async (status, body, message) => {
  const rpcs = createConfigRpcs({ backendFetch: async () => new Response(body, { status }) });
  await expect(rpcs['config.transcribeDictation'](recording)).rejects.toThrow(message);
});

test('preferences are stored as given, unless they are no JSON', async () => {
  setUpWorkspace();
  const rpcs = createConfigRpcs({ backendFetch: fetch });
  expect(await rpcs['config.readPreferences']({})).toMatchObject({ data: { content: '{}', exists: false } });
  await rpcs['config.writePreferences']({ content: '{ "name":"A" }' });
  expect(await rpcs['config.writePreferences']({ content: '{' })).toMatchObject({ data: { success: false } });
  expect(await rpcs['config.readPreferences']({})).toMatchObject({ data: { content: '{ "name":"A" }' } });
});

test('a Vapi key is kept only when Vapi accepts it', async () => {
  setUpWorkspace();
  const rpcs = createVapiRpcs(
    await serve(({ headers, url }, response) => {
      response.statusCode = headers.authorization === 'Bearer good' ? 200 : 401;
      response.end(
        JSON.stringify(
          url?.startsWith('/phone-number')
            ? [{ number: '+0' }, { id: 'p1', name: 'Desk', number: '+1' }]
            : [],
        ),
      );
    }),
  );
  const save = (apiKey: string) => rpcs['config.saveVapiApiKey']({ apiKey });
  expect(await save(' ')).toMatchObject({ error: { category: 'input_invalid' } });
  expect(await save('bad')).toMatchObject({ error: { category: 'permission_denied' } });
  expect(await rpcs['config.getVapiApiKeyStatus']({})).toMatchObject({ data: { configured: false } });
  expect(await save(' good ')).toMatchObject({ data: { apiKeyStatus: { fingerprint: '770e607624d6' } } });
  expect(await rpcs['config.discoverVapiAccount']({})).toMatchObject({
    data: { phoneNumbers: [{ label: 'Desk (+1)' }] },
  });
  expect(getLocalVapiSelection().phoneNumberId).toBe('p1');
});
