/*
 * Hands finished spans to the main process as one JSON text per batch. Each span is first reduced
 * to a plain record, since the SDK's object gives its ids through a method, which JSON would leave
 * out.
 */
import { type ExportResult, ExportResultCode } from '@opentelemetry/core';
import type { ReadableSpan, SpanExporter } from '@opentelemetry/sdk-trace-base';
import type { SerializedSpan } from '@ostral/core/telemetry/serialized-span';
import { ipcClient } from '../bridge-client/ipc-client';

function serializeSpanForIpc(span: ReadableSpan): SerializedSpan {
  const { traceId, spanId, traceFlags } = span.spanContext();
  const { name, kind, startTime, endTime, attributes, status, links } = span;
  const events = span.events.map((event) => ({
    name: event.name,
    time: event.time,
    attributes: event.attributes,
  }));
  // A root span has no parent; the undefined field drops out of the JSON.
  const parentSpanId = span.parentSpanContext?.spanId;
  return {
    traceId,
    spanId,
    traceFlags,
    parentSpanId,
    name,
    kind,
    startTime,
    endTime,
    attributes,
    status,
    events,
    links,
  };
}

/**
 * Pages never talk to the backend: the main process exports their spans.
 * Failures are warnings, since a console error would itself become a span to export.
 */
export class IpcSpanExporter implements SpanExporter {
  export(spans: ReadableSpan[], done: (result: ExportResult) => void): void {
    try {
      ipcClient.sendTraceSpans(JSON.stringify(spans.map(serializeSpanForIpc)));
      // Success means that the batch was handed over, not that it was delivered. The processor
      // waits for `done`, so the failure path calls it too.
      done({ code: ExportResultCode.SUCCESS });
    } catch (error) {
      console.warn('[telemetry] IpcSpanExporter.export failed:', error);
      done({ code: ExportResultCode.FAILED });
    }
  }

  async forceFlush(): Promise<void> {
    try {
      await ipcClient.flushTraceSpans();
    } catch (error) {
      console.warn('[telemetry] IpcSpanExporter.forceFlush failed:', error);
    }
  }

  shutdown(): Promise<void> {
    // No spans are held here, so shutting down is one last flush, which does not reject because
    // `forceFlush` catches.
    return this.forceFlush();
  }
}
