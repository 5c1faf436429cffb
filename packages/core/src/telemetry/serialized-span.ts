import type { Attributes, HrTime, Link, SpanKind, SpanStatus } from '@opentelemetry/api';

export const RENDERER_TRACER_NAME = 'ostral-renderer';

/** A finished page span on its way to the main process, which exports it. A message is a JSON array of these. */
export interface SerializedSpan {
  traceId: string;
  spanId: string;
  traceFlags?: number;
  parentSpanId?: string;
  name: string;
  kind?: SpanKind;
  startTime: HrTime;
  endTime: HrTime;
  attributes?: Attributes;
  status: SpanStatus;
  events?: { name: string; time: HrTime; attributes?: Attributes }[];
  links?: Link[];
}
