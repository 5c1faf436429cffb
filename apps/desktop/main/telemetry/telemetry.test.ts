/*
 * Runs the telemetry code against a loopback HTTP server and checks the payloads that arrive
 * there. Each test hands its work to collect, which starts telemetry, runs the work, shuts down to
 * force the export, and decodes the received bodies into flat spans. Because the providers are
 * global to the process, every run has to end with that shutdown before the next can start afresh.
 */
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { MessageListener } from '@ostral/host/facets/channels';
import { mainLog } from '@ostral/shared/logging/logger';
import { setMainTelemetryContext } from '@ostral/shared/telemetry/main-context';
import { injectTraceContext, withExtractedContext } from '@ostral/shared/telemetry/propagation';
import { recordError } from '@ostral/shared/telemetry/record-error';
import { spanSync, withSpan } from '@ostral/shared/telemetry/spans';
import { readBody, startLoopbackServer } from '@ostral/testkit/loopback-server';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import {
  getTelemetryRuntimeConfig,
  initTelemetry,
  registerRendererTelemetryIpc,
  shutdownTelemetry,
  startPerformanceMetrics,
} from './telemetry';

/**
 * In OTLP's JSON form a value is an object with one key naming its type, such as stringValue.
 */
type WireAttributes = { key: string; value: object }[];
interface WireSpan {
  name: string;
  spanId: string;
  parentSpanId?: string;
  status: { code: number };
  events: unknown[];
  attributes: WireAttributes;
}
interface Payload {
  resourceSpans?: { resource: { attributes: WireAttributes }; scopeSpans: { spans: WireSpan[] }[] }[];
}

/**
 * Takes the sole value out of each typed wrapper, so that {"stringValue": "w1"} becomes "w1".
 */
const flatten = (attributes: WireAttributes) =>
  Object.fromEntries(attributes.map(({ key, value }) => [key, Object.values(value)[0]]));

/** Runs the work with telemetry started, and returns what a real collector received by shutdown. */
async function collect(work: () => unknown, isPackaged = true) {
  const bodies: string[] = [];
  const server = await startLoopbackServer(async (request, response) => {
    // The body is stored before the reply goes out, so an export that has been answered is already
    // in the list.
    bodies.push((await readBody(request)).toString());
    response.end('{}');
  });
  onTestFinished(server.close);
  initTelemetry({ backendUrl: server.url, appVersion: '1.2.3', isPackaged });
  await work();
  // Spans wait in a batch queue and metrics for their interval; the shutdown flushes both, so the
  // tests need no sleeping.
  await shutdownTelemetry();
  // Metric bodies have no resourceSpans and add nothing here; they can still be found in the raw
  // bodies.
  const spans = bodies
    .flatMap((body) => (JSON.parse(body) as Payload).resourceSpans ?? [])
    .flatMap(({ resource, scopeSpans }) =>
      scopeSpans
        .flatMap((scope) => scope.spans)
        .map((span) => ({
          ...span,
          attributes: flatten(span.attributes),
          service: flatten(resource.attributes)['service.name'],
        })),
    );
  // The lookup returns the first span of that name, or undefined despite its type, in which case
  // the assertion on it fails.
  return { bodies, spans, named: (name: string) => spans.find((span) => span.name === name)! };
}

// Without this the opt-out set in the last test could leak into others.
afterEach(() => vi.unstubAllEnvs());

test('exports stamped spans that continue the trace of their caller', async () => {
  const { named } = await collect(async () => {
    setMainTelemetryContext({ workspaceId: 'w1', userEmail: 'a@example.com' });
    // The request span has ended by the time its child starts, so the carrier alone links the two.
    const carrier = await withSpan('request', {}, async () => injectTraceContext());
    // Null removes the address from the context. The span that has already ended keeps it, and the
    // next one must not have it.
    setMainTelemetryContext({ userEmail: null });
    withExtractedContext(carrier, () => spanSync('child', {}, () => 1));
  });
  expect(named('request')).toMatchObject({
    service: 'ostral-prod/main',
    status: { code: 1 },
    attributes: { 'workspace.id': 'w1', 'user.email': 'a@example.com', 'app.version': '1.2.3' },
  });
  // Status 1 is OK and 0 is unset: the asynchronous helper marks success, while the synchronous
  // one leaves the status alone.
  expect(named('child')).toMatchObject({ parentSpanId: named('request').spanId, status: { code: 0 } });
  // The name is given as an array because a plain string with a dot would be read as a nested
  // path.
  expect(named('child').attributes).not.toHaveProperty(['user.email']);
  expect(getTelemetryRuntimeConfig()).toBeNull();
});

test('records faults with a fingerprint and network blips without an exception', async () => {
  const { named, spans } = await collect(async () => {
    // The three errors differ in their row number alone and must share one fingerprint, so that
    // they are grouped as the same fault.
    await expect(withSpan('failing', {}, () => Promise.reject(new Error('lost row 7')))).rejects.toThrow(
      'lost row 7',
    );
    await withSpan('handled', {}, () => recordError(new Error('lost row 9')));
    recordError(new Error('lost row 8'), { 'error.type': 'row_lost' });
    // The network code sits on the cause, not on the error itself, and must still be recognised.
    recordError(
      new Error('fetch failed', { cause: Object.assign(new Error('gone'), { code: 'ECONNRESET' }) }),
    );
    mainLog.error('read', 'ECONNRESET');
    mainLog.warn('slow', { ms: 5 });
  });
  const fingerprint = named('failing').attributes['logfire.exception.fingerprint'];
  expect(fingerprint).toMatch(/^[0-9a-f]{32}$/);
  for (const name of ['failing', 'handled', 'error']) {
    expect(named(name)).toMatchObject({
      status: { code: 2 },
      attributes: { 'logfire.exception.fingerprint': fingerprint },
    });
  }
  // The error recorded inside the handled span marks that span, and the network failure gets a
  // span of another name. That leaves a single separate error span.
  expect(spans.filter((span) => span.name === 'error')).toHaveLength(1);
  // A logged error that mentions a network code is treated like the thrown one: status unset and
  // no exception event.
  for (const name of ['network.transient', 'log.error [main]']) {
    expect(named(name)).toMatchObject({
      status: { code: 0 },
      events: [],
      attributes: { 'network.transient': true },
    });
  }
  expect(named('log.warn [main]').attributes['log.message']).toBe('slow {"ms":5}');
});

test('re-exports page spans under their own service and drops malformed messages', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  let send: MessageListener;
  // Registered before telemetry starts, which works because the listener looks up the running
  // state when a message arrives.
  registerRendererTelemetryIpc({
    handle: vi.fn(),
    on(_key, listener) {
      send = listener;
      return vi.fn();
    },
  });
  // Kind, trace flags, events and links are left out, so this also covers their defaults.
  const span = {
    traceId: 'a'.repeat(32),
    spanId: 'b'.repeat(16),
    name: 'click',
    startTime: [1, 0],
    endTime: [2, 0],
    status: { code: 0 },
    attributes: { 'workspace.id': 'page' },
  };
  const { spans } = await collect(() => {
    setMainTelemetryContext({ workspaceId: 'main', sessionId: 's1' });
    // The first message fails as JSON and the second against the schema, which gives the two
    // warnings expected below. The third must still get through.
    for (const message of ['not json', '[{}]', JSON.stringify([span])]) send({ id: 1 }, message);
  }, false);
  // Read after the run, since an unpackaged start writes this file when no id is known yet.
  const devId = readFileSync(join(homedir(), '.ostral', 'logfire-dev-id'), 'utf8');
  // The page's own workspace wins over the main one, while the session it did not set is filled in
  // from the main context.
  expect(spans).toMatchObject([
    {
      name: 'click',
      service: `ostral-dev-${devId}/renderer`,
      attributes: { 'workspace.id': 'page', 'session.id': 's1' },
    },
  ]);
  expect(warn).toHaveBeenCalledTimes(2);
});

test('exports the process gauges', async () => {
  const { bodies } = await collect(() =>
    startPerformanceMetrics(() => [{ workingSetKb: 1 }, { workingSetKb: 2 }]),
  );
  // The readings of 1 and 2 kilobytes add up to 3 * 1024 = 3072 bytes. The pattern also relies on
  // the gauges being exported in the order of their registration.
  expect(bodies.join()).toMatch(/process\.cpu\.percent.*app\.memory\.total.*"asDouble":3072/);
});

test('contacts nobody when the user has opted out, and still does the work', async () => {
  // Has to be set before collect, which starts telemetry.
  vi.stubEnv('OSTRAL_DISABLE_TELEMETRY', '1');
  const { bodies } = await collect(async () => {
    startPerformanceMetrics();
    recordError(new Error('boom'));
    expect(await withSpan('work', {}, async () => 42)).toBe(42);
    expect(getTelemetryRuntimeConfig()).toBeNull();
  });
  // The raw bodies are checked, so neither spans nor metrics may have been sent.
  expect(bodies).toEqual([]);
});
