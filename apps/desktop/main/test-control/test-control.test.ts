/*
 * Tests when the controls are switched on, and what the session fixture code writes and removes.
 * The fixture tests work on real files in temporary folders.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { readOstralSidecar } from '@ostral/shared/sessions/sidecar';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { removeSessionFixture, writeSessionFixture } from './session-fixture';
import { TestControlState } from './test-control-state';

const secret = { E2E_TEST_SECRET: 's' };

// The third row has the packaged switch but no packaged mark, so `NODE_ENV` decides and production
// turns the controls off.
test.each([
  [{ E2E_TEST_SECRET: '' }, 'disabled'],
  [secret, 'dev'],
  [{ ...secret, NODE_ENV: 'production', OSTRAL_ENABLE_PACKAGED_E2E: '1' }, 'disabled'],
  [{ ...secret, OSTRAL_APP_IS_PACKAGED: '1' }, 'disabled'],
  [{ ...secret, OSTRAL_APP_IS_PACKAGED: '1', OSTRAL_ENABLE_PACKAGED_E2E: '1' }, 'packaged'],
])('in %j the controls are %s', (env, mode) => expect(new TestControlState(env).mode).toBe(mode));

// The last id shows that the final segment counts: `a/..` is refused just like `..`.
test.each(['.', '..', 'a/..'])('the fixture id %j removes nothing', (sessionId) => {
  const root = tempDir();
  const neighbour = writeSessionFixture(root, { sessionId: 'kept', header: {}, messages: [] });
  // Writing must throw as well, since it begins by removing the session's folder.
  expect(() => writeSessionFixture(root, { sessionId, header: {}, messages: [] })).toThrow();
  expect(() => removeSessionFixture(root, sessionId)).toThrow();
  expect(existsSync(neighbour)).toBe(true);
});

test('a sidecar is written only when due, and takes only fields of the right type', () => {
  const root = tempDir();
  // `../s` lands in `sessions/s`. With neither an SDK session id nor entry extensions, no sidecar
  // is due.
  expect(writeSessionFixture(root, { sessionId: '../s', header: {}, messages: [] })).toBe(
    join(root, 'sessions/s'),
  );
  expect(readOstralSidecar(root, 's')).toBeNull();

  // 'today' is not a number and 'system' is not an accepted role, so both are missing from the
  // sidecar expected below.
  const header = { name: 'Plans', createdAt: 'today', lastMessageRole: 'system' };
  const fixture = { sessionId: 's', header, messages: [{}, {}], entryExtensionsByUuid: {} };
  // The sidecar is written before this error is thrown, which is why it can be read next. Its
  // count of 2 comes from the two messages, as the header gives none.
  expect(() => writeSessionFixture(root, { ...fixture, sdkTranscriptRows: [{}] })).toThrow(
    'Fixture s includes SDK transcript rows without header.sdkSessionId',
  );
  expect(readOstralSidecar(root, 's')).toEqual({
    sidecarVersion: 1,
    sessionId: 's',
    customTitle: 'Plans',
    messageCount: 2,
    pendingInputs: [],
    entryExtensionsByUuid: {},
  });
});
