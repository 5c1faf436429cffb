import { type Tracer, trace } from '@opentelemetry/api';

/** Records nothing until a provider is registered, which never happens when the user has opted out. */
export function getTracer(): Tracer {
  return trace.getTracer('ostral-main');
}
