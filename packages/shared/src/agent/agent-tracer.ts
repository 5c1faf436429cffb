/*
 * Gives access to the OpenTelemetry tracer under one fixed name.
 */
import { type Tracer, trace } from '@opentelemetry/api';

export function agentTracer(): Tracer {
  return trace.getTracer('ostral-shared');
}
