import type { Attributes } from '@opentelemetry/api';
import { getDeviceId } from '@ostral/shared/config/device-id';
import { markSpanError } from '@ostral/shared/telemetry/record-error';
import { getTracer } from '@ostral/shared/telemetry/tracer';

/** Marks that something happened on this device, with a span of no length. */
export function recordEventSpan(name: string, attributes: Attributes, error?: unknown): void {
  const span = getTracer().startSpan(name, { attributes: { 'device.id': getDeviceId(), ...attributes } });
  if (error) markSpanError(span, error);
  span.end();
}
