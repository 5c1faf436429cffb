/*
 * Judges whether exported spans can be expected to arrive and reports that in the log. The
 * configuration and a reachability flag go in, a readiness record comes out, and the logging
 * function derives its optional warning from that record. Nothing here contacts the backend: the
 * caller has to find out whether it is reachable.
 */
import type { Logger } from '@ostral/shared/logging/logger';

export interface TelemetryRuntimeConfig {
  serviceName: string;
  environment: 'production' | 'development';
  traceExportUrl: string;
  metricExportUrl: string;
}

export interface TelemetryReadiness extends TelemetryRuntimeConfig {
  backendReachable: boolean;
  /** Whether exported spans can be expected to arrive. */
  verificationAvailable: boolean;
}

export function buildTelemetryReadiness(
  config: TelemetryRuntimeConfig,
  backendReachable: boolean,
): TelemetryReadiness {
  // Production counts as verifiable even with an unreachable backend. In development the flag
  // decides, so false gives false and leads to the warning.
  return {
    ...config,
    backendReachable,
    verificationAvailable: config.environment === 'production' || backendReachable,
  };
}

export function getTelemetryUnavailableWarning(readiness: TelemetryReadiness): string | null {
  if (readiness.verificationAvailable) return null;
  return `[startup] Backend unreachable — Logfire span verification unavailable in dev (service=${readiness.serviceName}, export=${readiness.traceExportUrl})`;
}

export function logTelemetryReadiness(
  readiness: TelemetryReadiness,
  log: Pick<Logger, 'info' | 'warn'>,
): void {
  const { serviceName, traceExportUrl, metricExportUrl, backendReachable, verificationAvailable } = readiness;
  log.info(
    `[telemetry] service=${serviceName} traceExport=${traceExportUrl} metricExport=${metricExportUrl}` +
      ` backendReachable=${backendReachable} verificationAvailable=${verificationAvailable}`,
  );
  // The info line is written in either case; the warning follows it when verification is
  // unavailable.
  const warning = getTelemetryUnavailableWarning(readiness);
  if (warning) log.warn(warning);
}
