/*
 * Turns errors and notes from the page into OpenTelemetry spans that are started and ended at
 * once. A thrown value is first made an Error; a transient network failure then becomes an OK span
 * named `network.transient`, and other errors become an ERROR span with the exception and a
 * fingerprint for grouping.
 */
import { type Attributes, SpanStatusCode, trace } from '@opentelemetry/api';
import { toError } from '@ostral/core/errors/error-message';
import { isTransientNetworkError } from '@ostral/core/errors/transient-network';
import { RENDERER_TRACER_NAME } from '@ostral/core/telemetry/serialized-span';
import type { ErrorInfo } from 'react';
import { rendererExceptionFingerprint } from './exception-fingerprint';

/**
 * Looked up on each call, so a provider registered after this module loads is used.
 */
function getRendererTracer() {
  return trace.getTracer(RENDERER_TRACER_NAME);
}

function info(spanName: string, attributes?: Attributes): void {
  getRendererTracer().startSpan(spanName, { attributes }).setStatus({ code: SpanStatusCode.OK }).end();
}

function reportError(spanName: string, thrown: unknown, attributes?: Attributes): void {
  const error = toError(thrown);
  if (isTransientNetworkError(error)) {
    info('network.transient', { ...attributes, 'network.transient': true, 'log.message': error.message });
    return;
  }
  // The order sets precedence: a caller's `error.type` replaces the error's name, but no caller
  // can replace the fingerprint.
  const span = getRendererTracer().startSpan(spanName, {
    attributes: {
      'error.type': error.name,
      ...attributes,
      'logfire.exception.fingerprint': rendererExceptionFingerprint(error),
    },
  });
  span.recordException(error);
  span.setStatus({ code: SpanStatusCode.ERROR, message: error.message }).end();
}

/** For what matters to diagnosis. It tells the user nothing: that is a toast's job. */
export const rendererErrorReporter = { reportError, info };

/** The `onError` of the error boundary with this id. */
export function errorBoundaryReporter(boundaryId: string) {
  return (error: Error, { componentStack }: ErrorInfo): void =>
    reportError(`ErrorBoundary: ${boundaryId}`, error, { boundaryId, componentStack: componentStack ?? '' });
}
