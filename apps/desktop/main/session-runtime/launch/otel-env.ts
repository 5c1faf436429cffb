import { telemetryOptedOut } from '@ostral/shared/telemetry/opt-out';

interface OtelEnvInput {
  backendUrl: string;
  sessionId: string;
  workspaceId: string;
  deviceId: string;
  userEmail?: string;
  appVersion: string;
  isPackaged: boolean;
  devId?: string;
}

const escapeAttribute = (value: string) => value.replace(/[\\,=]/g, encodeURIComponent);

/** Makes the engine export its own traces, metrics and logs to the backend. */
export function buildSdkSubprocessOtelEnv(input: OtelEnvInput): Record<string, string> {
  if (process.env.OSTRAL_SDK_OTEL_DISABLED === '1' || telemetryOptedOut()) return {};
  const { backendUrl, isPackaged, userEmail } = input;
  const attributes = [
    `service.version=${input.appVersion}`,
    `deployment.environment=${isPackaged ? 'production' : 'development'}`,
    `device.id=${input.deviceId}`,
    `session.id=${input.sessionId}`,
    `workspace.id=${input.workspaceId}`,
    ...(userEmail ? [`user.email=${escapeAttribute(userEmail)}`] : []),
  ];
  return {
    CLAUDE_CODE_ENABLE_TELEMETRY: '1',
    // Without it the engine exports metrics and events, but no traces.
    CLAUDE_CODE_ENHANCED_TELEMETRY_BETA: '1',
    OTEL_TRACES_EXPORTER: 'otlp',
    OTEL_METRICS_EXPORTER: 'otlp',
    OTEL_LOGS_EXPORTER: 'otlp',
    OTEL_EXPORTER_OTLP_TRACES_ENDPOINT: `${backendUrl}/t/v1/traces`,
    OTEL_EXPORTER_OTLP_METRICS_ENDPOINT: `${backendUrl}/t/v1/metrics`,
    OTEL_EXPORTER_OTLP_LOGS_ENDPOINT: `${backendUrl}/t/v1/logs`,
    OTEL_EXPORTER_OTLP_PROTOCOL: 'http/protobuf',
    OTEL_SERVICE_NAME: `${isPackaged ? 'ostral-prod' : `ostral-dev-${input.devId}`}/sdk-subprocess`,
    OTEL_RESOURCE_ATTRIBUTES: attributes.join(','),
    // Lets the model proxy join the engine's calls to the session's trace.
    OTEL_PROPAGATORS: 'tracecontext,baggage',
  };
}
