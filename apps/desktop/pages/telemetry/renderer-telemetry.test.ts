/*
 * Runs three reports through the real telemetry setup to a bridge that collects the spans sent.
 * The context is set only after the setup, which shows that it is read later and not copied at the
 * start.
 */
import type { SerializedSpan } from '@ostral/core/telemetry/serialized-span';
import { expect, test } from 'vitest';
import { installBridge } from '../bridge-client/bridge.fixture';
import { setRendererTelemetryContext } from '../bridge-client/telemetry-context';
import { rendererErrorReporter } from './error-reporter';
import { flushRendererTelemetry, initRendererTelemetry } from './renderer-telemetry';

test('reports reach the main process stamped, grouped, and with network noise set apart', async () => {
  const spans: SerializedSpan[] = [];
  installBridge({
    sendTraceSpans: (text) => void spans.push(...JSON.parse(text)),
    flushTraceSpans: async () => {},
  });
  initRendererTelemetry();
  setRendererTelemetryContext({ workspaceId: 'one' });
  rendererErrorReporter.reportError('Failed', new TypeError('No row 123'));
  rendererErrorReporter.reportError('Failed', new TypeError('No row 456'), { 'error.type': 'own' });
  rendererErrorReporter.reportError('Failed', new Error('fetch failed', { cause: 'ECONNREFUSED' }));
  // Spans wait in a batch, so they need not have arrived before this flush.
  await flushRendererTelemetry();

  // Taken from the first span and expected on the second: the messages differ only in a number and
  // must fall into one group. The pattern check below keeps a missing value from matching itself.
  const fingerprint = {
    'logfire.exception.fingerprint': spans[0]?.attributes?.['logfire.exception.fingerprint'],
  };
  expect(Object.values(fingerprint)).toEqual([expect.stringMatching(/^[0-9a-f]{32}$/)]);
  expect(spans).toMatchObject([
    { status: { code: 2 }, attributes: { 'error.type': 'TypeError', 'workspace.id': 'one' } },
    { attributes: { 'error.type': 'own', ...fingerprint } },
    { name: 'network.transient', status: { code: 1 } },
  ]);
});
