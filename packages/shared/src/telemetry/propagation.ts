import { context, propagation } from '@opentelemetry/api';

/** The W3C trace-context headers of the active span. */
export function injectTraceContext(): Record<string, string> {
  const carrier: Record<string, string> = {};
  propagation.inject(context.active(), carrier);
  return carrier;
}

/** Runs the work so that the spans it starts are children of the span named by the carrier's headers. */
export function withExtractedContext<T>(carrier: Record<string, string | undefined>, work: () => T): T {
  return context.with(propagation.extract(context.active(), carrier), work);
}
