/*
 * Turns an untyped message from a page into the call of one registered handler, and whatever comes
 * of it into an envelope. The message is parsed, given a span, looked up by `dispatch` and run by
 * `call` once the start-up stages named by its route are reached. A failed lookup is returned as
 * an envelope, while anything thrown on the way ends in `answerThrown`, which picks the failure
 * category and the span status.
 */
import { type Span, SpanStatusCode } from '@opentelemetry/api';
import { fail, type IpcResponse } from '@ostral/contract/envelope';
import { ipcLog } from '@ostral/shared/logging/logger';
import { generateExceptionFingerprint } from '@ostral/shared/telemetry/fingerprint';
import { setMainTelemetryContext } from '@ostral/shared/telemetry/main-context';
import { withExtractedContext } from '@ostral/shared/telemetry/propagation';
import { getTracer } from '@ostral/shared/telemetry/tracer';
import { z } from 'zod';
import { failureMessage } from './failure-message';
import { type ResourceParams, WINDOW_WEB_CONTENTS_ID_PARAM } from './handlers';
import { Refusal } from './refusal';
import type { Route } from './routes';
import type { StartupReadiness } from './startup-readiness';

/**
 * `undefined` belongs to the value type, so the result of a lookup by an arbitrary name must be
 * checked before it is called.
 */
type Table<Entry> = Readonly<Record<string, Entry | undefined>>;

export interface RouterDeps {
  rpcs: Table<Route<unknown>>;
  resources: Table<Table<Route<ResourceParams>>>;
  startupReadiness: Pick<StartupReadiness, 'waitForAll'>;
  deviceId: string;
}

/** Answers one request of the page with that id. Never rejects: every outcome is an envelope. */
export type Router = (senderId: number, request: unknown) => Promise<IpcResponse>;

/**
 * `params` stays `unknown` because only the outer shape is checked here. A handler that parses its
 * own parameters reports a misfit by throwing a `ZodError`.
 */
const common = { params: z.unknown().optional(), traceparent: z.string().optional() };

const requestSchema = z.discriminatedUnion('type', [
  z.object({ type: z.literal('rpc'), method: z.string(), ...common }),
  z.object({ type: z.literal('resource'), resource: z.string(), op: z.string(), ...common }),
]);

type Request = z.output<typeof requestSchema>;

/**
 * Anything that is not a record, such as a missing value or a string, becomes `{}`, so parsing
 * with this does not throw.
 */
const paramsRecord = z.record(z.string(), z.unknown()).catch({});

export function createRouter({ rpcs, resources, startupReadiness, deviceId }: RouterDeps): Router {
  async function call<Params>(route: Route<Params>, params: Params): Promise<IpcResponse> {
    // A failed stage rejects here, so the handler is not called and its caller gets the error of
    // the stage.
    if (route.readiness) await startupReadiness.waitForAll(route.readiness);
    return route(params);
  }

  async function dispatch(senderId: number, request: Request | undefined): Promise<IpcResponse> {
    // A message that does not fit the schema arrives as `undefined`: `null` and an unknown `type`,
    // but also an RPC without a `method`.
    if (!request) return fail('input_invalid', 'Unknown request type');
    if (request.type === 'rpc') {
      const route = registered(rpcs, request.method);
      return route
        ? call(route, request.params)
        : fail('input_invalid', `Unknown RPC method: ${request.method}`);
    }
    const resource = registered(resources, request.resource);
    if (!resource) return fail('input_invalid', `Unknown resource: ${request.resource}`);
    const route = registered(resource, request.op);
    if (!route)
      return fail(
        'input_invalid',
        `Operation '${request.op}' not supported for resource '${request.resource}'`,
      );
    // The sender's id is spread last, so it replaces whatever the page put under that key: a
    // claimed 99 from sender 7 reaches the handler as 7.
    return call(route, { ...paramsRecord.parse(request.params), [WINDOW_WEB_CONTENTS_ID_PARAM]: senderId });
  }

  return (senderId, received) => {
    const request = requestSchema.safeParse(received).data;
    const attributes = { 'ipc.type': request?.type ?? 'unknown', 'device.id': deviceId };
    return withExtractedContext(request?.traceparent ? { traceparent: request.traceparent } : {}, () =>
      getTracer().startActiveSpan(spanNameOf(request), { attributes }, async (span) => {
        try {
          if (request) describe(span, request);
          // The `await` keeps a rejection inside this `try`. Returning the bare promise would
          // bypass `answerThrown` and end the span before the handler is done.
          const response = await dispatch(senderId, request);
          // Also reached with a returned failure envelope, such as the one for an unknown method;
          // an ERROR status is left to unexpected throws.
          span.setStatus({ code: SpanStatusCode.OK });
          return response;
        } catch (error) {
          return answerThrown(span, error);
        } finally {
          span.end();
        }
      }),
    );
  };
}

/** A name such as "constructor" must not find what every object inherits. */
function registered<Entry>(table: Table<Entry>, name: string): Entry | undefined {
  return Object.hasOwn(table, name) ? table[name] : undefined;
}

/**
 * Built from the request before any lookup, so unknown names appear in it too. Operation `list` of
 * resource `notes` gives `ipc.resource.notes.list`.
 */
function spanNameOf(request: Request | undefined): string {
  if (!request) return 'ipc.unknown';
  return request.type === 'rpc'
    ? `ipc.rpc.${request.method}`
    : `ipc.resource.${request.resource}.${request.op}`;
}

/**
 * Runs before the dispatch, so the telemetry context has the ids of this request when its handler
 * starts. An id that is missing or empty is passed on as `undefined`, others as strings.
 */
function describe(span: Span, request: Request): void {
  const params = paramsRecord.parse(request.params);
  const sessionId = params.sessionId ? String(params.sessionId) : undefined;
  const workspaceId = params.workspaceId ? String(params.workspaceId) : undefined;
  span.setAttributes({ 'session.id': sessionId, 'workspace.id': workspaceId });
  setMainTelemetryContext({ sessionId, workspaceId });
  if (request.type === 'resource')
    span.setAttributes({ 'ipc.resource': request.resource, 'ipc.op': request.op });
}

/**
 * A `Refusal` brings its own response and a `ZodError` becomes `input_invalid`; both are expected
 * outcomes and leave the span OK. Everything else is `internal`, and only a real `Error` is
 * recorded as an exception on the span.
 */
function answerThrown(span: Span, error: unknown): IpcResponse {
  const message = failureMessage(error, 'Unknown error');
  if (error instanceof Refusal || error instanceof z.ZodError) {
    span.setStatus({ code: SpanStatusCode.OK });
    if (error instanceof Refusal) return error.response;
    ipcLog.warn('Refused the parameters of a request:', z.prettifyError(error));
    return fail('input_invalid', message);
  }
  span.setStatus({ code: SpanStatusCode.ERROR, message });
  if (error instanceof Error) {
    span.recordException(error);
    span.setAttribute('logfire.exception.fingerprint', generateExceptionFingerprint(error));
  }
  return fail('internal', message);
}
