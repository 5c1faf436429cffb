/*
 * Runs the diagnostics against a scripted model server and a fresh config folder, to pin down
 * which check gets to name the cause when several could.
 */
import { startScriptedModel } from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test } from 'vitest';
import { connection, putConfig, useFreshConfigFolder } from '../../config/config-folder.fixture';
import { getCredentialManager } from '../../credentials/manager';
import { runErrorDiagnostics } from './run-error-diagnostics';

useFreshConfigFolder();

async function startProvider() {
  const model = await startScriptedModel({ apiKey: 'good' });
  onTestFinished(() => model.close());
  const llmConnections = ['bad', 'good', 'keyless'].map((slug) =>
    connection(slug, { authType: 'api_key_with_endpoint', baseUrl: model.url }),
  );
  putConfig({ llmConnections, defaultLlmConnection: 'bad' });
  // Each slug doubles as its own key. The server expects "good", so "bad" is stored but refused,
  // and "keyless" has nothing stored.
  for (const slug of ['bad', 'good']) await getCredentialManager().setLlmApiKey(slug, slug);
  return { model, envOverrides: { ANTHROPIC_BASE_URL: model.url } };
}

// The rate limit row shows that the error text outranks a missing key. The environment row uses
// the refused key, yet no key is blamed, because that auth type has no stored secret to check.
test.each([
  ['api_key', 'good', 'boom', 'Service Unavailable'],
  ['api_key', 'bad', 'boom', 'Invalid API Key'],
  ['api_key', 'keyless', 'boom', 'API Key Missing'],
  ['api_key', 'keyless', '429 too many requests', 'Rate Limited'],
  ['oauth', 'good', 'boom', 'OAuth Token Missing'],
  ['managed', 'good', 'boom', 'Ostral Sign-In Required'],
  ['environment', 'bad', 'boom', 'Service Unavailable'],
] as const)('%s on the connection %j, after %j: %s', async (authType, connectionSlug, rawError, title) => {
  const { envOverrides } = await startProvider();
  expect(await runErrorDiagnostics(rawError, { authType, connectionSlug, envOverrides })).toMatchObject({
    title,
  });
});

test('an unreachable endpoint comes before a missing key', async () => {
  const { model, envOverrides } = await startProvider();
  await model.close();
  const { title, details } = await runErrorDiagnostics('x'.repeat(201), {
    authType: 'api_key',
    connectionSlug: 'keyless',
    envOverrides,
  });
  expect(title).toBe('API endpoint Unreachable');
  // The slice skips the lines on the error text and the endpoint. The error is 201 characters
  // long, one over the limit, so it is cut to 200 and gains the dots.
  expect(details.slice(2)).toEqual(['✗ API key: Not found', `Raw error: ${'x'.repeat(200)}...`]);
});
