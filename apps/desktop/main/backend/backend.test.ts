/*
 * Checks how the backend is found, how its health is judged and how request paths are built. The
 * settings cases are pure input and output, while the probe runs against a real local server that
 * is stopped halfway.
 */
import { startEmptyBackend } from '@ostral/testkit/local-backend';
import { expect, test } from 'vitest';
import { buildUrl } from './api-client';
import { resolveBackendConfig } from './backend-config';
import { checkBackendHealth, isBackendApiVersionCompatible } from './backend-health';

const LOCAL = 'http://127.0.0.1:5000';
const HOSTED = 'https://api.example.com';

test.each([
  [
    { isPackaged: true, env: {}, localBackendUrl: LOCAL },
    { proxyUrl: LOCAL, webUrl: LOCAL, desktopResourceBridgeEnabled: false },
  ],
  [
    { isPackaged: true, env: {}, built: { OSTRAL_PROD_BACKEND_URL: HOSTED } },
    { proxyUrl: HOSTED, desktopResourceBridgeEnabled: false },
  ],
  [
    { isPackaged: false, env: { BACKEND_URL: `${HOSTED}/` } },
    { backendUrl: HOSTED, webUrl: 'http://localhost:8000', desktopResourceBridgeEnabled: false },
  ],
  [
    { isPackaged: false, env: { BACKEND_URL: HOSTED, OSTRAL_DESKTOP_RESOURCE_BRIDGE: '1' } },
    { desktopResourceBridgeEnabled: true },
  ],
])('finds the backend from %j', (settings, expected) => {
  // `toMatchObject` compares only the listed fields, so a case can leave out the URLs that it is
  // not about.
  expect(resolveBackendConfig(settings)).toMatchObject(expected);
});

test('the health probe tells a running backend from a stopped one', async () => {
  const backend = await startEmptyBackend();
  expect(await checkBackendHealth(backend.url)).toMatchObject({ reachable: true, compatible: true });
  await backend.stop();
  // A stopped backend has no version to judge, and still counts as compatible: being unreachable
  // is told apart from being too old.
  expect(await checkBackendHealth(backend.url)).toEqual({
    reachable: false,
    compatible: true,
    version: null,
  });
  expect(['latest', '1.0.0-rc.1', '2.1.0'].map(isBackendApiVersionCompatible)).toEqual([true, false, true]);
});

test('a path parameter cannot lead to another endpoint', () => {
  expect(buildUrl('/a/{slug}', { slug: 'b c/d' }, { x: '1', y: undefined })).toBe('/a/b%20c%2Fd?x=1');
  // Percent-encoding leaves dots as they are, so `..` has to be refused outright, where the slash
  // above could be encoded to `%2F`.
  expect(() => buildUrl('/a/{slug}', { slug: '..' })).toThrow();
});
