/*
 * Builds the OpenTelemetry parts that send data over HTTP: a resource describing the installation,
 * a batching span processor and a meter provider. Nothing is registered globally here; the caller
 * owns what it gets and has to shut it down.
 */
import { release } from 'node:os';
import { OTLPMetricExporter } from '@opentelemetry/exporter-metrics-otlp-http';
import { OTLPTraceExporter } from '@opentelemetry/exporter-trace-otlp-http';
import { type Resource, resourceFromAttributes } from '@opentelemetry/resources';
import { MeterProvider, PeriodicExportingMetricReader } from '@opentelemetry/sdk-metrics';
import { BatchSpanProcessor } from '@opentelemetry/sdk-trace-base';

const REQUEST_TIMEOUT_MS = 30_000;
/**
 * Limits how long the span processor waits for one batch, separately from the exporter's own
 * request limit above.
 */
const SPAN_EXPORT_TIMEOUT_MS = 10_000;
const METRIC_INTERVAL_MS = 5000;

export interface Installation {
  appVersion: string;
  environment: string;
  deviceId: string;
  /** The desktop shell's name and version, as in "electron-45.8.2". */
  runtimeName: string;
}

/**
 * The service name is a separate argument so that several services can share one installation's
 * details.
 */
export function createResource(serviceName: string, installation: Installation): Resource {
  return resourceFromAttributes({
    'service.name': serviceName,
    'service.version': installation.appVersion,
    'deployment.environment': installation.environment,
    'device.id': installation.deviceId,
    'os.type': process.platform,
    'os.version': release(),
    'process.runtime.name': installation.runtimeName,
  });
}

/**
 * Each call makes its own exporter and queue. No resource is needed, because spans carry theirs.
 */
export function createExportingProcessor(url: string): BatchSpanProcessor {
  const exporter = new OTLPTraceExporter({ url, timeoutMillis: REQUEST_TIMEOUT_MS });
  return new BatchSpanProcessor(exporter, { exportTimeoutMillis: SPAN_EXPORT_TIMEOUT_MS });
}

export function createMeterProvider(url: string, resource: Resource): MeterProvider {
  const exporter = new OTLPMetricExporter({ url, timeoutMillis: REQUEST_TIMEOUT_MS });
  const reader = new PeriodicExportingMetricReader({ exporter, exportIntervalMillis: METRIC_INTERVAL_MS });
  return new MeterProvider({ resource, readers: [reader] });
}
