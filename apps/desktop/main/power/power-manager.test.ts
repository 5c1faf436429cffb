/*
 * Follows the number of sleep blockers in a memory host through overlapping turns, with the first
 * begun before init.
 */
import { putConfig, useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { setSetting } from '@ostral/shared/config/settings';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { expect, test } from 'vitest';
import { PowerManager } from './power-manager';

useFreshConfigFolder();

test('holds one blocker from start-up until the last turn ends', () => {
  putConfig({});
  setSetting('keepAwakeWhileRunning', true);
  const { power, state } = createMemoryHost();
  const manager = new PowerManager(power);
  manager.onSessionStarted();
  // The setting is read here, so the turn counted earlier takes effect only now.
  manager.init();
  expect(state.sleepBlockers.size).toBe(1);

  // The count goes from 1 to 2 and back to 1, which must neither add a second blocker nor release
  // the first.
  manager.onSessionStarted();
  manager.onSessionStopped();
  expect(state.sleepBlockers.size).toBe(1);
  manager.onSessionStopped();
  expect(state.sleepBlockers.size).toBe(0);
});
