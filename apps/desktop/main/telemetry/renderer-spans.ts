/*
 * Checks spans that pages send as JSON and rebuilds them as the finished spans an exporter
 * expects. The text is parsed, validated against the schema as a whole, and then mapped span by
 * span, with defaults for what a page left out. The result carries the resource passed in and the
 * main process's current context.
 */
import { SpanKind, SpanStatusCode, TraceFlags } from '@opentelemetry/api';
import { hrTimeDuration, sanitizeAttributes } from '@opentelemetry/core';
import type { Resource } from '@opentelemetry/resources';
import type { ReadableSpan } from '@opentelemetry/sdk-trace-base';
import { RENDERER_TRACER_NAME, type SerializedSpan } from '@ostral/core/telemetry/serialized-span';
import { getMainTelemetryContext } from '@ostral/shared/telemetry/main-context';
import { z } from 'zod';

/**
 * Seconds and nanoseconds, the form hrTimeDuration works on: from [1, 0] to [2, 0] lasts [1, 0].
 */
const time = z.tuple([z.number(), z.number()]);
/**
 * Values may be of any type on arrival; sanitizeAttributes then drops those that OpenTelemetry
 * does not accept as attributes.
 */
const attributes = z.record(z.string(), z.unknown()).transform(sanitizeAttributes).optional();
const traceId = z.string().regex(/^[0-9a-f]{32}$/i);
const spanId = z.string().regex(/^[0-9a-f]{16}$/i);

// Checked here because one malformed span would otherwise fail the export of its whole batch.
const messageSchema: z.ZodType<SerializedSpan[]> = z.array(
  z.object({
    traceId,
    spanId,
    traceFlags: z.number().optional(),
    parentSpanId: spanId.optional(),
    name: z.string(),
    kind: z.enum(SpanKind).optional(),
    startTime: time,
    endTime: time,
    attributes,
    status: z.object({ code: z.enum(SpanStatusCode), message: z.string().optional() }),
    events: z.array(z.object({ name: z.string(), time, attributes })).optional(),
    links: z
      .array(z.object({ context: z.object({ traceId, spanId, traceFlags: z.number() }), attributes }))
      .optional(),
  }),
);

function toReadableSpan(span: SerializedSpan, resource: Resource): ReadableSpan {
  // Missing flags count as sampled, since the batch processor skips spans without that flag. The
  // parent's context below is this one with another span id, as both belong to the same trace.
  const spanContext = {
    traceId: span.traceId,
    spanId: span.spanId,
    traceFlags: span.traceFlags ?? TraceFlags.SAMPLED,
    isRemote: false,
  };
  // In the attributes the page's own values come last and win over the main context, which fills
  // in the keys the page did not set.
  return {
    name: span.name,
    kind: span.kind ?? SpanKind.INTERNAL,
    spanContext: () => spanContext,
    parentSpanContext: span.parentSpanId ? { ...spanContext, spanId: span.parentSpanId } : undefined,
    startTime: span.startTime,
    endTime: span.endTime,
    duration: hrTimeDuration(span.startTime, span.endTime),
    ended: true,
    status: span.status,
    attributes: { ...getMainTelemetryContext(), ...span.attributes },
    events: span.events ?? [],
    links: span.links ?? [],
    resource,
    instrumentationScope: { name: RENDERER_TRACER_NAME },
    droppedAttributesCount: 0,
    droppedEventsCount: 0,
    droppedLinksCount: 0,
  };
}

/** Turns a page's message into finished spans of the page service. Throws when the message is malformed. */
export function parseRendererSpans(serialized: string, resource: Resource): ReadableSpan[] {
  // Validation covers the whole array before any span is converted, so one bad span rejects the
  // entire message.
  return messageSchema.parse(JSON.parse(serialized)).map((span) => toReadableSpan(span, resource));
}
