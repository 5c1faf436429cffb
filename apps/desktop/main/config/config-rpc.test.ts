/*
 * Tests the config calls of a page end to end, with loopback servers in the place of the speech
 * service and Vapi. The dictation tests follow a recording to the service and turn failed answers
 * into the sentence a page shows. The preferences test works on a real file, and the Vapi test
 * checks that a key is stored only after a successful lookup.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import type { RequestListener } from 'node:http';
import { join } from 'node:path';
import { getLocalVapiSelection } from '@ostral/shared/config/phone-settings';
import { setUpWorkspace } from '@ostral/shared/workspaces/workspace.fixture';
import { startSignedInBackend } from '@ostral/testkit/local-backend';
import { readBody, startLoopbackServer } from '@ostral/testkit/loopback-server';
import { expect, onTestFinished, test } from 'vitest';
import { createConfigRpcs } from './config-rpc';
import { createVapiRpcs } from './vapi-rpc';

const recording = { audioBuffer: new TextEncoder().encode('sound'), mimeType: 'audio/ogg;codecs=opus' };

async function serve(listener: RequestListener): Promise<string> {
  // Each server is closed when the test that started it finishes.
  const server = await startLoopbackServer(listener);
  onTestFinished(() => server.close());
  return server.url;
}

test('a recording reaches the speech service, and without one the error says what to set', async () => {
  const backend = await startSignedInBackend();
  const transcribe = () =>
    createConfigRpcs({ backendFetch: backend.fetch })['config.transcribeDictation'](recording);
  // No speech upstream is configured yet, so the first call has to fail with the backend's setup
  // hint.
  await expect(transcribe()).rejects.toThrow(/\(501\): Transcription is not set up. Add "speech"/);

  const url = await serve(async (request, response) => {
    // The sign-in of the backend must not be passed on to the speech service.
    expect(request.headers.authorization).toBeUndefined();
    // Echoes the uploaded form as the transcript, so the result shows both the file name derived
    // from the MIME type and the audio bytes.
    response.end(JSON.stringify({ text: String(await readBody(request)) }));
  });
  backend.setUpstreams({ speech: { url } });
  expect(await transcribe()).toMatchObject({
    data: { text: expect.stringMatching(/dictation\.ogg.*sound/s) },
  });
});

// The cases cover a plain-text body, a known error code, an error with a code but no message, and
// a success status whose body is not JSON. In the third, the empty message makes the code "broken"
// appear instead.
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

test('a page changes some preferences and keeps all others', async () => {
  const { configDir } = setUpWorkspace();
  const file = join(configDir, 'preferences.json');
  const stored = () => JSON.parse(readFileSync(file, 'utf8'));
  // Some editors begin the file with a byte-order mark.
  const notes = '\uFEFF{ "notes": "Mine", "location": { "city": "Oslo", "region": "Viken" }, "future": 1 }';
  writeFileSync(file, notes);
  const rpcs = createConfigRpcs({ backendFetch: fetch });
  expect(await rpcs['config.readPreferences']({})).toMatchObject({ data: { notes: 'Mine' } });

  // An empty string removes a single field: the city goes, while the region, the notes and the
  // unknown "future" key stay.
  const change = { name: 'Ada', location: { city: '' }, sentViaOstralEnabled: false };
  await rpcs['config.writePreferences'](change);
  const kept = { notes: 'Mine', location: { region: 'Viken' }, future: 1, updatedAt: expect.any(Number) };
  expect(stored()).toEqual({ ...kept, name: 'Ada', sentViaOstralEnabled: false });
  // Removing the region empties the location, so the whole object goes. Setting
  // sentViaOstralEnabled to true removes the stored false. toEqual treats an undefined property
  // like a missing one.
  await rpcs['config.writePreferences']({ name: '', location: { region: '' }, sentViaOstralEnabled: true });
  expect(stored()).toEqual({ ...kept, location: undefined });
});

test('a Vapi key is kept only when Vapi accepts it', async () => {
  setUpWorkspace();
  const rpcs = createVapiRpcs(
    await serve(({ headers, url }, response) => {
      // Only the exact header "Bearer good" is accepted, so the padded key saved below must be
      // trimmed before it is sent.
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
  // Neither the blank key nor the rejected one may have been stored.
  expect(await rpcs['config.getVapiApiKeyStatus']({})).toMatchObject({ data: { configured: false } });
  expect(await save(' good ')).toMatchObject({ data: { apiKeyStatus: { fingerprint: '770e607624d6' } } });
  expect(await rpcs['config.discoverVapiAccount']({})).toMatchObject({
    data: { phoneNumbers: [{ label: 'Desk (+1)' }] },
  });
  // No number was chosen here: saving the key selected the only usable one.
  expect(getLocalVapiSelection().phoneNumberId).toBe('p1');
});
