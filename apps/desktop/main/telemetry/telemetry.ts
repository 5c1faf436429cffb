/*
 * Owns the process's telemetry from start to shutdown. Starting builds separate export queues for
 * the main process and the pages, plus a meter provider, and registers the main ones as
 * OpenTelemetry's globals. Main spans pass through a stamping processor, while page spans come in
 * over a channel, already finished, and go straight to their own queue. All functions share one
 * module variable that says whether telemetry is running, so performance metrics have to be
 * started after initialisation; before it, that call does nothing.
 */
import { context, metrics, propagation, trace } from '@opentelemetry/api';
import { AsyncLocalStorageContextManager } from '@opentelemetry/context-async-hooks';
import { W3CTraceContextPropagator } from '@opentelemetry/core';
import type { Resource } from '@opentelemetry/resources';
import type { MeterProvider } from '@opentelemetry/sdk-metrics';
import { BasicTracerProvider, type SpanProcessor } from '@opentelemetry/sdk-trace-base';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { ContextStampingProcessor } from '@ostral/core/telemetry/context-stamping-processor';
import type { ChannelRegistry } from '@ostral/host/facets/channels';
import { getDeviceId } from '@ostral/shared/config/device-id';
import { getMainTelemetryContext, setMainTelemetryContext } from '@ostral/shared/telemetry/main-context';
import { telemetryOptedOut } from '@ostral/shared/telemetry/opt-out';
import { resolveDevId } from './dev-id';
import { type ProcessFiguresReader, registerProcessGauges } from './process-gauges';
import { createExportingProcessor, createMeterProvider, createResource } from './providers';
import type { TelemetryRuntimeConfig } from './readiness';
import { parseRendererSpans } from './renderer-spans';

const SHUTDOWN_DEADLINE_MS = 3000;

interface TelemetryOptions {
  backendUrl: string;
  appVersion: string;
  isPackaged: boolean;
}

interface RunningTelemetry {
  config: TelemetryRuntimeConfig;
  tracerProvider: BasicTracerProvider;
  meterProvider: MeterProvider;
  /** Page spans arrive finished, so they need a resource and an export queue but no tracer. */
  renderer: { resource: Resource; processor: SpanProcessor };
}

// OpenTelemetry's providers are global to the process, and so is their owner.
let running: RunningTelemetry | undefined;

/**
 * Node's version is present under Electron as well, so Electron has to be checked first.
 */
function runtimeName(): string {
  const { electron, node } = process.versions;
  return electron ? `electron-${electron}` : `node-${node}`;
}

/** Starts exporting the traces of the main process and the pages, unless the user has opted out. */
export function initTelemetry({ backendUrl, appVersion, isPackaged }: TelemetryOptions): void {
  const deviceId = getDeviceId();
  // Comes before the check below, so the context holds the device and version even when nothing is
  // exported, and a repeated call still updates it.
  setMainTelemetryContext({ deviceId, appVersion });
  if (running || telemetryOptedOut()) return;

  // Packaged builds never resolve a developer id, so they do not create its file.
  const service = isPackaged ? 'ostral-prod' : `ostral-dev-${resolveDevId()}`;
  const config: TelemetryRuntimeConfig = {
    serviceName: `${service}/main`,
    environment: isPackaged ? 'production' : 'development',
    traceExportUrl: `${backendUrl}/t/v1/traces`,
    metricExportUrl: `${backendUrl}/t/v1/metrics`,
  };
  const installation = { appVersion, deviceId, environment: config.environment, runtimeName: runtimeName() };
  const resource = createResource(config.serviceName, installation);
  // The stamping processor is listed first; page spans do not pass through it and get the main
  // context while they are being parsed.
  running = {
    config,
    tracerProvider: new BasicTracerProvider({
      resource,
      spanProcessors: [
        new ContextStampingProcessor(getMainTelemetryContext),
        createExportingProcessor(config.traceExportUrl),
      ],
    }),
    meterProvider: createMeterProvider(config.metricExportUrl, resource),
    renderer: {
      resource: createResource(`${service}/renderer`, installation),
      processor: createExportingProcessor(config.traceExportUrl),
    },
  };
  // Keeps the active span across awaits, so that spans started later in the same asynchronous work
  // find their parent.
  context.setGlobalContextManager(new AsyncLocalStorageContextManager().enable());
  propagation.setGlobalPropagator(new W3CTraceContextPropagator());
  trace.setGlobalTracerProvider(running.tracerProvider);
  metrics.setGlobalMeterProvider(running.meterProvider);
}

/** Null while telemetry is off. */
export function getTelemetryRuntimeConfig(): TelemetryRuntimeConfig | null {
  return running?.config ?? null;
}

function handleRendererSpans(serialized: unknown): void {
  // Messages that arrive before the start or after shutdown are dropped without a warning.
  if (!running) return;
  const { resource, processor } = running.renderer;
  try {
    // The whole message is parsed before the first span is queued, so a malformed one adds
    // nothing. A value that is not text becomes a string first and then fails in the parser like
    // any other bad input.
    for (const span of parseRendererSpans(String(serialized), resource)) processor.onEnd(span);
  } catch (error) {
    console.warn('[telemetry] Failed to process renderer spans:', error);
  }
}

/** Lets the pages hand over their spans; they never talk to the backend themselves. */
export function registerRendererTelemetryIpc(channels: ChannelRegistry): void {
  // The opt-out is looked at once, at registration; whether telemetry is running is checked for
  // each message.
  if (telemetryOptedOut()) return;
  channels.on('TELEMETRY_EXPORT_SPANS', (_sender, serialized) => handleRendererSpans(serialized));
  // Waits for the page queue alone, and resolves at once while telemetry is off.
  channels.handle('TELEMETRY_FLUSH_SPANS', async () => {
    await running?.renderer.processor.forceFlush();
  });
}

export function startPerformanceMetrics(readProcesses?: ProcessFiguresReader): void {
  // Nothing is remembered here, so a call made too early has to be repeated after the start.
  if (!running) return;
  registerProcessGauges(
    running.meterProvider.getMeter('ostral-perf'),
    { 'device.id': getDeviceId() },
    readProcesses,
  );
}

/**
 * Flushes and stops the exporters, waiting at most three seconds. They stop side by side, so that one
 * that fails or hangs does not cost the others their data; the first failure is then thrown.
 */
export async function shutdownTelemetry(): Promise<void> {
  if (!running) return;
  const { meterProvider, renderer, tracerProvider } = running;
  // Cleared before the first await, so a second call returns at once and page spans that arrive
  // during the flush are not added to a closing queue.
  running = undefined;
  // Each exporter is shut down even when its flush fails. The deadlines run at the same time, so
  // three of them do not add up to nine seconds.
  const outcomes = await Promise.allSettled(
    [meterProvider, renderer.processor, tracerProvider].map((exporter) =>
      withDeadline(
        exporter.forceFlush().finally(() => exporter.shutdown()),
        SHUTDOWN_DEADLINE_MS,
      ),
    ),
  );
  // OpenTelemetry refuses to replace a global that is already registered, so these must be
  // released before telemetry can start again in this process.
  for (const api of [metrics, trace, propagation, context]) api.disable();
  // First means first in the order of the list, metrics, pages, then main, not the earliest in
  // time.
  const failure = outcomes.find((outcome) => outcome.status === 'rejected');
  if (failure) throw failure.reason;
}
