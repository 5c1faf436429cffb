/*
 * Checks that `settlePort` leaves a taken port and then keeps to its replacement, in a fresh
 * config folder so that no port remembered earlier interferes.
 */
import { findFreePort } from '@ostral/main/browser-return/loopback';
import { useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { expect, test } from 'vitest';
import { settlePort } from './settle-port';

useFreshConfigFolder();

test("a port that another user's application holds is replaced once and for all", async () => {
  const usual = await findFreePort();
  expect(await settlePort('backend', usual)).toBe(usual);
  const rival = await startLoopbackServer((_request, response) => response.end());
  const replacement = await settlePort('backend', rival.port);
  expect(replacement).not.toBe(rival.port);
  await rival.close();
  // The rival has closed, so its port is no longer taken: only the remembered choice explains this
  // answer.
  expect(await settlePort('backend', rival.port)).toBe(replacement);
  expect(await settlePort('appReturn', usual)).toBe(usual);
});
