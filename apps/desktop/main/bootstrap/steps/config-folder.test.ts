/*
 * Checks what `prepareConfigFolder` makes of an empty, an unreadable, a partly restored and a
 * hand-edited configuration. The tests lay out files, run it through `prepare` and read the result
 * back with the same functions that the application uses.
 */
import { put, putConfig, useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { getDefaultLlmConnection, getLlmConnections } from '@ostral/shared/config/llm-connections';
import { getSetting } from '@ostral/shared/config/settings';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { expect, test } from 'vitest';
import { resolveBackendConfig } from '../../backend/backend-config';
import { prepareConfigFolder } from './config-folder';

useFreshConfigFolder();

const prepare = () => prepareConfigFolder(resolveBackendConfig({ isPackaged: false, env: {} }));

test('only a new user gets the introduction, not one whose settings could not be read', () => {
  prepare();
  expect(getSetting('onboardingStep')).toBe('welcome');
  // The trailing comma makes this invalid JSON. The file is set aside, and that alone turns the
  // step to 'done', as no workspace was restored here.
  put('config.json', '{ "workspaces": [], }');
  prepare();
  expect(getSetting('onboardingStep')).toBe('done');
});

test('workspaces that were restored from a backup without the settings are listed', () => {
  // Both folders carry the id `w`, as a copied folder would, and one entry is expected, not two.
  for (const name of ['work', 'work copy']) put(`workspaces/${name}/config.json`, { id: 'w', name: 'Work' });
  prepare();
  expect(getWorkspaces()).toMatchObject([{ id: 'w', name: 'Work' }]);
  expect(getSetting('onboardingStep')).toBe('done');
});

test('connections that a hand edit made unusable do not leave a signed-in user without a model', () => {
  // A string stands where the list belongs and a number where a slug does. Both managed
  // connections are expected back, in this order.
  putConfig({ llmConnections: 'oops', defaultLlmConnection: 5 });
  prepare();
  expect(getLlmConnections().map(({ slug }) => slug)).toEqual(['managed-claude', 'minimax']);
  expect(getDefaultLlmConnection()).toBe('managed-claude');
});
