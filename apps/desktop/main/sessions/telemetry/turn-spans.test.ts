/*
 * Checks the spans of whole turns through a real session manager with a scripted model, and the
 * stall classes of a turn record by itself with fake time. Both read the spans back from one
 * exporter in memory. It receives a span only once that has ended, so a span that is never closed
 * fails the expectations.
 */
import { SpanStatusCode, trace } from '@opentelemetry/api';
import {
  BasicTracerProvider,
  InMemorySpanExporter,
  SimpleSpanProcessor,
} from '@opentelemetry/sdk-trace-base';
import { apiError, toolUse } from '@ostral/testkit/scripted-model';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { startSessionManager } from '../session-manager.fixture';
import { TurnTelemetryRecord } from './turn-telemetry';

const exporter = new InMemorySpanExporter();
trace.setGlobalTracerProvider(
  new BasicTracerProvider({ spanProcessors: [new SimpleSpanProcessor(exporter)] }),
);
// The provider is global and shared by the tests, so spans left over would be counted in the next
// one.
afterEach(() => exporter.reset());

const spansNamed = (name: string) => exporter.getFinishedSpans().filter((span) => span.name === name);

test('a turn and its tools are traced without their content, and a refused turn as an error', async () => {
  const app = await startSessionManager();
  const session = await app.create({ model: 'claude-sonnet-4-6' });
  // The word is in the tool's input and is echoed into its output, so a leak of either would show.
  // The exit code fails the tool but not the turn.
  app.model.script(toolUse('Bash', { command: 'echo hunter2; exit 1' }));
  await app.turn(session, 'Run it');
  app.model.intercept(() => apiError(500, 'api_error', 'Down'));
  await app.turn(session, 'Again');

  for (const name of ['turn.lifecycle', 'agent.chat']) {
    expect(spansNamed(name).map(({ status }) => status.code)).toEqual([
      SpanStatusCode.OK,
      SpanStatusCode.ERROR,
    ]);
  }
  expect(spansNamed('turn.lifecycle')[0]?.attributes).toMatchObject({
    'turn.id': session.entries[0]?.uuid,
    'turn.sdk_query_observed': true,
    'turn.assistant_output_observed': true,
    'chat.tool_count': 1,
  });
  expect(spansNamed('agent.tool.Bash')).toMatchObject([
    { status: { code: SpanStatusCode.ERROR }, parentSpanContext: spansNamed('agent.chat')[0]?.spanContext() },
  ]);
  // Events and statuses are searched as well as attributes, since an error message could carry
  // content too.
  expect(
    JSON.stringify(
      exporter.getFinishedSpans().map(({ attributes, events, status }) => [attributes, events, status]),
    ),
  ).not.toContain('hunter2');
});

// The two cases lie on either side of the 30,000 ms watchdog: one millisecond earlier it has not
// fired, and the class is worked out at the finish instead.
test.each([
  [29_999, 'interrupted_after_sdk_query_before_model_activity'],
  [30_000, 'sdk_query_without_model_activity'],
])('a turn stopped after %i ms of silence stalled as %s', (silenceMs, stallClass) => {
  // This has to come before the record is made, which reads the clock at once and later sets a
  // timer.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const record = new TurnTelemetryRecord('turn', {});
  // Without the echoed message, the first case would be classed as
  // interrupted_before_sdk_user_message_received.
  record.acceptSdkUserMessage();
  record.recordSdkLifecycle({ type: 'sdk_lifecycle', event: 'query_started' });
  vi.advanceTimersByTime(silenceMs);
  record.finish('interrupted');
  // The second finish must change nothing, so a single interrupted span is expected.
  record.finish('complete');
  expect(spansNamed('turn.lifecycle')).toMatchObject([
    { attributes: { 'turn.outcome': 'interrupted', 'turn.stall_class': stallClass } },
  ]);
});
