/*
 * Checks against loopback servers that `BackendOffer` turns what a backend reports into the
 * session tool gates and calls `onChange` when they change. The gates are read without naming an
 * offer, so they are shared by the process: the last offer to get an answer decides them, and each
 * test reads them after its own offer has asked.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { readSessionToolGates } from '@ostral/shared/session-tools/tool-gates';
import { startEmptyBackend } from '@ostral/testkit/local-backend';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test, vi } from 'vitest';
import { BackendOffer } from './backend-offer';

test('tools come and go with what the backend offers, without a restart', async () => {
  const dataDir = tempDir();
  const local = await startEmptyBackend({ dataDir });
  const onChange = vi.fn();
  const offer = new BackendOffer(local.url, onChange);
  await offer.start();
  expect(readSessionToolGates()).toMatchObject({
    apps: process.platform === 'darwin',
    research: false,
    images: false,
    transcription: false,
  });

  const url = 'https://research.example';
  writeFileSync(join(dataDir, 'settings.json'), JSON.stringify({ upstreams: { research: { url } } }));
  const connectors = [{ slug: 'notes', name: 'Notes', url }];
  writeFileSync(join(dataDir, 'connectors.json'), JSON.stringify({ connectors }));
  await offer.refreshOnReturn();
  // Nothing is written between the two refreshes. The start and both refreshes make three readings
  // but two calls, so one that finds no change must stay silent.
  await offer.refreshOnReturn();
  expect(readSessionToolGates()).toMatchObject({ apps: true, research: true, images: false });
  expect(onChange).toHaveBeenCalledTimes(2);

  const hosted = await startLoopbackServer((_request, response) => void response.end('{"ok":true}'));
  await new BackendOffer(hosted.url, onChange).start();
  expect(readSessionToolGates()).toMatchObject({
    apps: true,
    research: true,
    images: true,
    transcription: true,
  });
});

test('a backend that is down at the start is asked again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const onChange = vi.fn();
  let isUp = false;
  const backend = await startLoopbackServer((_request, response) => {
    response.statusCode = isUp ? 200 : 502;
    response.end(isUp ? '{"notOffered":["research"]}' : 'Bad gateway');
  });
  await new BackendOffer(backend.url, onChange).start();
  expect(onChange).not.toHaveBeenCalled();
  isUp = true;
  // `isUp` has to be set first: this fires the waiting retry at once, and the reply then still
  // travels over a real connection, hence the `waitFor`.
  await vi.runOnlyPendingTimersAsync();
  await vi.waitFor(() => expect(onChange).toHaveBeenCalledOnce(), 20_000);
  expect(readSessionToolGates()).toMatchObject({ research: false, images: true });
});
