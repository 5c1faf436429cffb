/*
 * Sets up tracing for a page: spans are stamped with the page's context, batched and sent to the
 * main process. When telemetry is disabled no provider or error hook is installed, and a flush
 * does nothing.
 */
import { propagation, trace } from '@opentelemetry/api';
import { W3CTraceContextPropagator } from '@opentelemetry/core';
import { BasicTracerProvider, BatchSpanProcessor } from '@opentelemetry/sdk-trace-base';
import { ContextStampingProcessor } from '@ostral/core/telemetry/context-stamping-processor';
import { getRendererTelemetryContext } from '../bridge-client/telemetry-context';
import { installGlobalErrorHooks } from './global-error-hooks';
import { IpcSpanExporter } from './ipc-span-exporter';

let provider: BasicTracerProvider | undefined;

export function isTelemetryDisabled(): boolean {
  // A missing `ostralEnv` counts as enabled.
  return window.ostralEnv?.telemetryDisabled === true;
}

export async function flushRendererTelemetry(): Promise<void> {
  await provider?.forceFlush();
}

/** Called once by a page's entry, before its root mounts. */
export function initRendererTelemetry(): void {
  if (isTelemetryDisabled()) return;
  provider = new BasicTracerProvider({
    spanProcessors: [
      new ContextStampingProcessor(getRendererTelemetryContext),
      new BatchSpanProcessor(new IpcSpanExporter()),
    ],
  });
  // Comes before the error hooks, which report through the global tracer.
  trace.setGlobalTracerProvider(provider);
  propagation.setGlobalPropagator(new W3CTraceContextPropagator());
  installGlobalErrorHooks();
  // A batch still waiting could be lost with the page, so it is sent while the page is being left.
  window.addEventListener('pagehide', () => void flushRendererTelemetry());
}
