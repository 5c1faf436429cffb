/*
 * Runs theme updates through one shared handler and reads them back with `get`, with a freshly set
 * up workspace for each test. Failed saves are expected as error answers, not as rejected
 * promises.
 */
import { setUpWorkspace, writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { expect, test, vi } from 'vitest';
import { createThemeHandler } from './theme-resource';

const theme = createThemeHandler({ appearance: { isDark: () => true }, broadcastInvalidation: vi.fn() });
const page = { __windowWebContentsId: 1 };
const setApp = (preferences: object) => theme.update({ ...page, scope: 'app', preferences });
const setWorkspace = (themeId: string | null) =>
  theme.update({ ...page, scope: 'workspace', workspaceId: 'w1', themeId });

test('the application and each workspace keep their own choice', async () => {
  setUpWorkspace();
  await setApp({ mode: 'dark' });
  await setWorkspace('nord');
  expect(await theme.get(page)).toMatchObject({
    data: { colorTheme: 'default', mode: 'dark', workspaceThemes: { w1: 'nord' } },
  });
  // Null takes the choice back. The workspace keeps its key in the answer, with undefined as the
  // value.
  await setWorkspace(null);
  expect(await theme.get(page)).toMatchObject({ data: { workspaceThemes: { w1: undefined } } });
});

test('a choice that was not saved is a failure', async () => {
  const { configDir } = setUpWorkspace();
  const failure = { error: { category: 'internal' } };
  expect(await setApp({ mode: 'sepia' })).toMatchObject(failure);
  expect(await setWorkspace('no good!')).toMatchObject(failure);
  // The mode is a valid one this time, so it is the unparsable config.json that makes the update
  // fail.
  writeFiles(configDir, { 'config.json': '{' });
  expect(await setApp({ mode: 'dark' })).toMatchObject(failure);
});
