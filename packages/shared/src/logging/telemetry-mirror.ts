/*
 * Copies warnings and errors from the log into telemetry, each as a span that starts and ends at
 * once. Lower levels return before any text is formatted.
 */
import { SpanStatusCode } from '@opentelemetry/api';
import { isTransientNetworkError } from '@ostral/core/errors/transient-network';
import { getTracer } from '../telemetry/tracer';
import { formatLogData, type LogMessage } from './log-format';

const MAX_STATUS_LENGTH = 200;
const MAX_EXCEPTION_LENGTH = 100_000;

/** Packaged builds write no log file, so warnings and errors also leave as spans. */
export function mirrorToTelemetry({ level, scope, data }: LogMessage): void {
  if (level !== 'warn' && level !== 'error') return;
  const text = formatLogData(data);
  const span = getTracer().startSpan(scope ? `log.${level} [${scope}]` : `log.${level}`, {
    attributes: { 'log.level': level, 'log.scope': scope ?? '', 'log.message': text },
  });
  // A warning never gets an error status. An error that reads as a passing network failure is only
  // tagged, so it does not count as a failed span.
  if (level === 'error') {
    if (isTransientNetworkError(text)) {
      span.setAttribute('network.transient', true);
    } else {
      span.setStatus({ code: SpanStatusCode.ERROR, message: text.slice(0, MAX_STATUS_LENGTH) });
      span.recordException(text.slice(0, MAX_EXCEPTION_LENGTH));
    }
  }
  span.end();
}
