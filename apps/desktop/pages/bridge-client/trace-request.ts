/*
 * Traces requests to the main process with OpenTelemetry. The span takes its name from the request
 * and its attributes from both the request and the page's telemetry context. Its trace context
 * travels in the `traceparent` field, and the outcome sets its status before it ends.
 */
import { type Attributes, context, propagation, SpanStatusCode, trace } from '@opentelemetry/api';
import type { IpcRequest, IpcResponse } from '@ostral/contract/envelope';
import { toError } from '@ostral/core/errors/error-message';
import { isRecord } from '@ostral/core/json/is-record';
import { getRendererTelemetryContext } from './telemetry-context';

function spanName(request: IpcRequest): string {
  if (request.type === 'resource') return `ipc.resource.${request.resource}.${request.op}`;
  return request.type === 'rpc' ? `ipc.rpc.${request.method}` : 'ipc.unknown';
}

function spanAttributes(request: IpcRequest): Attributes {
  const { sessionId, workspaceId } = isRecord(request.params) ? request.params : {};
  // Later entries win: a `sessionId` in the params replaces the page's `session.id`, while an
  // absent or empty one leaves it alone. Spreading `false` adds nothing.
  return {
    ...getRendererTelemetryContext(),
    'ipc.type': request.type,
    ...(Boolean(sessionId) && { 'session.id': String(sessionId) }),
    ...(Boolean(workspaceId) && { 'workspace.id': String(workspaceId) }),
    ...(request.type === 'resource' && { 'ipc.resource': request.resource, 'ipc.op': request.op }),
  };
}

/** Sends the request inside a span that the main process continues. A failed envelope is the caller's to judge. */
export async function traceRequest(
  request: IpcRequest,
  send: (request: IpcRequest) => Promise<IpcResponse>,
): Promise<IpcResponse> {
  const span = trace
    .getTracer('ostral-renderer')
    .startSpan(spanName(request), { attributes: spanAttributes(request) });
  const spanContext = trace.setSpan(context.active(), span);
  const carrier: Record<string, string> = {};
  // If no propagator is registered, the carrier stays empty and the request keeps the
  // `traceparent` it came with.
  propagation.inject(spanContext, carrier);
  try {
    const response = await context.with(spanContext, () =>
      send({ ...request, traceparent: carrier.traceparent ?? request.traceparent }),
    );
    span.setStatus({ code: SpanStatusCode.OK });
    return response;
  } catch (thrown) {
    const error = toError(thrown);
    span.setStatus({ code: SpanStatusCode.ERROR, message: error.message });
    span.recordException(error);
    // The thrown value goes on as it was, not as the converted error, so the caller sees the
    // original cause.
    throw thrown;
  } finally {
    span.end();
  }
}
