/*
 * Runs the media tools, and one search tool for the setup errors, against local servers instead of
 * real services. A test usually queues the upstream's replies in the order of the requests, calls
 * a tool by name, and checks the request that arrived or the result that the agent would see.
 * Downloads go to the same upstream, so an image reply is followed by the reply for its file.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { sleep } from '@ostral/core/async/delay';
import { readBody, startLoopbackServer } from '@ostral/testkit/loopback-server';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test, vi } from 'vitest';
import { setSessionImageModel } from '../session-image-model';
import { openEgressSession, openSession } from '../session-tools.fixture';

/**
 * The content "abc" is what the tests expect again later, as YWJj in base64 and as plain text in
 * the audio form.
 */
function fileNamed(name: string): string {
  const path = join(tempDir(), name);
  writeFileSync(path, 'abc');
  return path;
}

/**
 * The preview ends with a line of JSON and a closing fence, so the JSON is the second line from
 * the end. Text added after the block would break this.
 */
const previewOf = (text: string) => JSON.parse(text.split('\n').at(-2) ?? '');

test('generated images are saved, also from a local address, and come back as a preview block', async () => {
  const { call, upstream } = await openEgressSession();
  // The middle entry has no URL, so two of three pictures remain, and the one "pixels" reply has
  // to serve both downloads. The seed of 0 shows that a falsy seed is still reported.
  upstream.answer(
    { images: [{ url: upstream.url }, {}, { url: upstream.url }], seed: 0 },
    new Response('pixels'),
  );
  const { text } = await call('generate_image', { prompt: 'A fox', num_images: 3 });

  expect(upstream.seen[0]).toMatchObject({ path: '/generate' });
  expect(upstream.seen[0]?.body).toEqual({
    prompt: 'A fox',
    image_size: 'landscape_4_3',
    num_images: 3,
    output_format: 'jpeg',
    quality: 'medium',
    model: 'gpt-image-2',
  });
  expect(text).toMatch(/^2 images generated successfully\.\nSeed: 0\n/);
  // The second item comes from the third entry of the reply, yet is labelled Variation 2.
  const { src, label } = previewOf(text).items[1];
  expect([label, readFileSync(src, 'utf8'), readFileSync(`${src}.meta.json`, 'utf8')]).toEqual([
    'Variation 2',
    'pixels',
    '{"model":"GPT Image 2"}',
  ]);
});

test('a picture that cannot be downloaded costs no other, and can still be fetched', async () => {
  const { call, upstream } = await openEgressSession();
  const lost = new Response('Busy', { status: 503 });
  upstream.answer({ images: [{ url: `${upstream.url}/1` }, { url: `${upstream.url}/2` }] }, lost, 'pixels');
  const { text, isError } = await call('generate_image', { prompt: 'A fox', num_images: 2 });
  // The text "pixels" was queued as a plain value and arrives as JSON, hence the inner quotes. As
  // only one picture was saved, the preview has src at the top and no items.
  expect([isError, readFileSync(previewOf(text).src, 'utf8')]).toEqual([false, '"pixels"']);
  expect(text).toContain(
    `Image 1 was made, but could not be downloaded: HTTP 503. Try to fetch it from ${upstream.url}/1 `,
  );

  upstream.answer({ images: [{ url: `${upstream.url}/3` }] }, lost);
  // For an edit the only picture is lost, so the result is an error, though it still names the
  // URL.
  const edit = await call('edit_image', { prompt: 'Bluer', source_image: fileNamed('fox.png') });
  expect(edit).toEqual({ text: expect.stringContaining(`${upstream.url}/3 `), isError: true });
});

test.each([
  ['flux-dev', { image_url: 'data:image/png;base64,YWJj', strength: 0.75 }, 'FLUX.1 Dev'],
  ['flux-pro-ultra', { image_urls: ['data:image/png;base64,YWJj'] }, 'Nano Banana Pro'],
])('an edit with %s', async (model, fields, shownModel) => {
  const { call, upstream, sessionId } = await openEgressSession();
  setSessionImageModel(sessionId, model);
  upstream.answer({ images: [{ url: upstream.url }] });
  const { text } = await call('edit_image', { prompt: 'Bluer', source_image: fileNamed('fox.PNG') });
  // The model is sent under its own name in both cases, even where the preview shows another. The
  // upper-case ending .PNG must still give image/png.
  expect(upstream.seen[0]?.body).toEqual({
    prompt: 'Bluer',
    ...fields,
    num_images: 1,
    output_format: 'jpeg',
    model,
  });
  expect(previewOf(text).model).toBe(shownModel);
});

test('audio goes as a typed form, and silence is a failure', async () => {
  const { call, upstream } = await openEgressSession();
  // The first reply must come back trimmed; the second holds only a space and must count as
  // silence.
  upstream.answer({ text: ' Hello ' }, { text: ' ' });
  const args = { file_path: fileNamed('note.MP3'), language_code: 'en' };
  expect(await call('transcribe_audio', args)).toEqual({ text: 'Hello', isError: false });
  // The file name in the form is made from the MIME type, so note.MP3 arrives as audio.mpeg. The s
  // flag lets the dot match the line breaks between the two form parts.
  expect(upstream.seen[0]?.body).toMatch(
    /filename="audio.mpeg"\s+Content-Type: audio\/mpeg\s+abc.*"language_code"\s+en/s,
  );
  expect(await call('transcribe_audio', args)).toEqual({
    text: 'No speech detected in the audio.',
    isError: true,
  });
});

test('a long recording has the time that it takes to get over a slow line', async () => {
  const { call, backend } = await openEgressSession();
  // Answers 1.5 seconds after the whole upload has arrived. With timeouts cut to a hundredth, that
  // stands for 150 seconds.
  const line = await startLoopbackServer(async (request, response) => {
    await readBody(request);
    await sleep(1500);
    response.end(JSON.stringify({ text: 'Hello' }));
  });
  onTestFinished(line.close);
  backend.setUpstreams({ speech: { url: line.url } });
  const recording = fileNamed('meeting.m4a');
  // The size matters and the content does not: the tool passes the byte count along with the
  // request, and the time allowed has to be enough for 20 MB.
  writeFileSync(recording, Buffer.alloc(20_000_000));
  // A hundred times as fast.
  const startTimeout = AbortSignal.timeout.bind(AbortSignal);
  // The original was bound beforehand; calling AbortSignal.timeout in here would call the mock
  // again without end.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => startTimeout(ms / 100));
  onTestFinished(() => void vi.restoreAllMocks());
  expect(await call('transcribe_audio', { file_path: recording })).toEqual({ text: 'Hello', isError: false });
});

test('a missing service or sign-in is said plainly', async () => {
  // Two sessions tell the two failures apart: one has no sign-in, the other is signed in to a
  // backend with no upstreams.
  const signedOut = await openSession();
  const { call, backend } = await openEgressSession();
  backend.setUpstreams({});
  for (const [tool, args] of [
    ['generate_image', { prompt: 'a' }],
    ['transcribe_audio', { file_path: fileNamed('a.wav') }],
    ['twitter_search', { query: 'a' }],
  ] as const) {
    expect(await call(tool, args)).toEqual({
      text: expect.stringMatching(/\(501\): .* is not set up/),
      isError: true,
    });
    expect((await signedOut.call(tool, args)).text).toMatch(/requires? managed backend authentication\.$/);
  }
});
