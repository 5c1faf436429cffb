/*
 * Drives the config resource through its get and update handlers on a real workspace folder, with
 * mocks in place of the window and system effects. The tests check what is stored, which effects
 * run, and how refused or failed updates are answered.
 */
import { setUpWorkspace, writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { expect, test, vi } from 'vitest';
import { createConfigHandler } from './config-resource';

function setUp() {
  const { configDir } = setUpWorkspace();
  const deps = {
    showNotification: vi.fn(),
    setKeepAwake: vi.fn(),
    applyZoom: vi.fn(),
    broadcastInvalidation: vi.fn(),
    hasStoredVapiApiKey: async () => false,
  };
  const config = createConfigHandler(deps);
  const page = { __windowWebContentsId: 1 };
  return {
    configDir,
    deps,
    get: () => config.get(page),
    update: (key: string, value: unknown) => config.update({ ...page, key, value }),
  };
}

test('settings are stored and take effect', async () => {
  const { deps, get, update } = setUp();
  // Zoom 7 is clamped to 3, and the effect must receive the clamped value, not the one that was
  // sent.
  await update('zoomLevel', 7);
  await update('keepAwakeWhileRunning', true);
  await update('tasksAlphaEnabled', true);
  await update('defaultContextWindowBeforeCompaction', 500_000);
  expect(await get()).toMatchObject({
    data: {
      zoomLevel: 3,
      keepAwakeWhileRunning: true,
      tasksAlphaEnabled: true,
      defaultContextWindowBeforeCompaction: 500_000,
    },
  });
  expect(deps.applyZoom).toHaveBeenCalledWith(3);
  expect(deps.setKeepAwake).toHaveBeenCalledWith(true);

  // Null clears the choice, which then reads as undefined.
  await update('defaultContextWindowBeforeCompaction', null);
  expect(await get()).toMatchObject({ data: { defaultContextWindowBeforeCompaction: undefined } });
});

// "toString" exists on every plain object, so it checks that only own keys count as settings. A
// known key with a bad value fails as "internal", while an unknown key is "input_invalid".
test.each([
  ['colorTheme', 'x', 'input_invalid'],
  ['toString', 'x', 'input_invalid'],
  ['zoomLevel', '2', 'internal'],
  ['defaultContextWindowBeforeCompaction', 300_000, 'internal'],
])('%s = %j is refused as %s', async (key, value, category) => {
  expect(await setUp().update(key, value)).toMatchObject({ error: { category } });
});

test('a setting that could not be saved is a failure', async () => {
  const { configDir, deps, update } = setUp();
  // A lone brace is not valid JSON, so the update must fail before any effect runs.
  writeFiles(configDir, { 'config.json': '{' });
  expect(await update('notificationsEnabled', true)).toMatchObject({ error: { category: 'internal' } });
  expect(deps.showNotification).not.toHaveBeenCalled();
});

test('the name is asked for when there is none, but not when the preferences cannot be read', async () => {
  const { configDir, get } = setUp();
  expect(await get()).toMatchObject({ data: { hasName: false } });
  // The trailing comma makes the file invalid JSON, yet hasName must be true so that the page does
  // not ask.
  writeFiles(configDir, { 'preferences.json': '{ "name": "Ada", }' });
  expect(await get()).toMatchObject({ data: { hasName: true } });
});
