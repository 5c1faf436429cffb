/*
 * Checks the backend and then the stored credentials, and reports what it finds to the log and to
 * telemetry. Nothing is returned, so callers cannot act on the outcome. Each check has its own
 * `nonFatal` wrapper and its own label, which keeps a failure of one apart from the other.
 */
import { checkCredentialHealth } from '@ostral/shared/auth/credential-health';
import { mainLog } from '@ostral/shared/logging/logger';
import type { BackendConfig } from '../../backend/backend-config';
import { checkBackendHealth } from '../../backend/backend-health';
import { recordEventSpan } from '../../telemetry/event-span';
import { buildTelemetryReadiness, logTelemetryReadiness } from '../../telemetry/readiness';
import { getTelemetryRuntimeConfig } from '../../telemetry/telemetry';
import { nonFatal } from '../non-fatal';

async function reportBackendHealth(backendUrl: string): Promise<void> {
  const { reachable, compatible, version } = await checkBackendHealth(backendUrl);
  const telemetry = getTelemetryRuntimeConfig();
  // Comes before the early returns, so that the readiness of telemetry is logged for an
  // unreachable backend too.
  if (telemetry) logTelemetryReadiness(buildTelemetryReadiness(telemetry, reachable), mainLog);
  // Reachability is tested before compatibility, so an offline start is not reported as a version
  // that needs an update.
  if (!reachable) return mainLog.warn('[startup] Backend unreachable — offline or not deployed');
  if (!compatible)
    return mainLog.warn(`[startup] Backend API version ${version} is incompatible — update required`);
  // A backend can pass as compatible without naming a version, and the log then says that the
  // header was not present.
  mainLog.info(`[startup] Backend API version: ${version ?? 'header not present'}`);
  if (!telemetry) return;
  // Reached only with telemetry configured and a backend that is both reachable and compatible.
  recordEventSpan('startup.telemetry_ready', {
    'telemetry.service_name': telemetry.serviceName,
    'telemetry.trace_export_url': telemetry.traceExportUrl,
    'telemetry.metric_export_url': telemetry.metricExportUrl,
  });
}

async function reportCredentialHealth(): Promise<void> {
  const { healthy, issues } = await checkCredentialHealth();
  if (!healthy) mainLog.warn('Credential health check failed:', issues);
}

export async function checkHealth({ backendUrl }: BackendConfig): Promise<void> {
  await nonFatal(
    '[startup] Backend health check error:',
    () => reportBackendHealth(backendUrl),
    'backend_health_check',
  );
  await nonFatal('Credential health check error:', reportCredentialHealth, 'credential_health_check');
}
