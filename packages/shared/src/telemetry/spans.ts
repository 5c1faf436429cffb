import { type Attributes, type Span, SpanStatusCode } from '@opentelemetry/api';
import { hasRecordedError, markSpanError } from './record-error';
import { getTracer } from './tracer';

/** Runs the work inside a new active span, which ends when the work settles. */
export function withSpan<T>(
  name: string,
  attributes: Attributes,
  work: (span: Span) => T | Promise<T>,
): Promise<T> {
  return getTracer().startActiveSpan(name, { attributes }, async (span): Promise<T> => {
    try {
      const result = await work(span);
      // OK is final: it would hide an error that the work handled and recorded.
      if (!hasRecordedError(span)) span.setStatus({ code: SpanStatusCode.OK });
      return result;
    } catch (error) {
      markSpanError(span, error);
      throw error;
    } finally {
      span.end();
    }
  });
}

/** The synchronous form. Its span is not made active, and success leaves the status unset. */
export function spanSync<T>(name: string, attributes: Attributes, work: (span: Span) => T): T {
  const span = getTracer().startSpan(name, { attributes });
  try {
    return work(span);
  } catch (error) {
    markSpanError(span, error);
    throw error;
  } finally {
    span.end();
  }
}
