import { putConfig, useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { getDefaultLlmConnection, getLlmConnections } from '@ostral/shared/config/llm-connections';
import { expect, test } from 'vitest';
import { resolveBackendConfig } from '../../backend/backend-config';
import { prepareConfigFolder } from './config-folder';

useFreshConfigFolder();

test('connections that a hand edit made unusable do not leave a signed-in user without a model', () => {
  putConfig({ llmConnections: 'oops', defaultLlmConnection: 5 });
  prepareConfigFolder(resolveBackendConfig({ isPackaged: false, env: {} }));
  expect(getLlmConnections().map(({ slug }) => slug)).toEqual(['managed-claude', 'minimax']);
  expect(getDefaultLlmConnection()).toBe('managed-claude');
});
