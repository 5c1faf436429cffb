import { type Attributes, type Span, SpanStatusCode, trace } from '@opentelemetry/api';
import { getRootCauseMessage } from '@ostral/core/errors/cause-chain';
import { toError, toErrorMessage } from '@ostral/core/errors/error-message';
import { isTransientNetworkError } from '@ostral/core/errors/transient-network';
import { generateExceptionFingerprint } from './fingerprint';
import { getTracer } from './tracer';

const failedSpans = new WeakSet<Span>();

export function hasRecordedError(span: Span): boolean {
  return failedSpans.has(span);
}

function rootCauseAttribute(error: unknown): Attributes {
  const rootCause = getRootCauseMessage(error);
  return rootCause === undefined ? {} : { 'error.root_cause': rootCause };
}

/** Fails a span. A passing network condition is flagged instead of being recorded as an exception. */
export function markSpanError(span: Span, thrown: unknown): void {
  const error = toError(thrown);
  failedSpans.add(span);
  span.setStatus({ code: SpanStatusCode.ERROR, message: error.message });
  span.setAttributes(rootCauseAttribute(error));
  if (isTransientNetworkError(error)) {
    span.setAttribute('network.transient', true);
    return;
  }
  span.recordException(error);
  span.setAttribute('logfire.exception.fingerprint', generateExceptionFingerprint(error));
}

/** Notes a failure that does not count as a fault. */
export function recordWarning(spanName: string, error: unknown, attributes: Attributes = {}): void {
  getTracer()
    .startSpan(spanName, {
      attributes: { ...attributes, 'log.message': toErrorMessage(error), ...rootCauseAttribute(error) },
    })
    .end();
}

/** Records an error on the active span, or on a span of its own when none is open. */
export function recordError(error: unknown, attributes: Attributes = {}): void {
  if (isTransientNetworkError(error)) {
    recordWarning('network.transient', error, { ...attributes, 'network.transient': true });
    return;
  }
  // Work that outlives its request still sees that request's span as active, but an ended span drops writes.
  const active = trace.getActiveSpan();
  const span = active?.isRecording() ? active : getTracer().startSpan('error');
  span.setAttributes(attributes);
  markSpanError(span, error);
  if (span !== active) span.end();
}
