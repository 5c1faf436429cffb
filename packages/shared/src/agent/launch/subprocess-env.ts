import { telemetryOptedOut } from '../../telemetry/opt-out';

type Env = NodeJS.ProcessEnv;

const TELEMETRY_OPT_OUT = {
  CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
  DISABLE_TELEMETRY: '1',
  DISABLE_ERROR_REPORTING: '1',
  CLAUDE_CODE_ENABLE_TELEMETRY: '0',
  CLAUDE_CODE_ENHANCED_TELEMETRY_BETA: '0',
  OTEL_TRACES_EXPORTER: 'none',
  OTEL_METRICS_EXPORTER: 'none',
  OTEL_LOGS_EXPORTER: 'none',
};

function parseTruthyEnv(value = ''): boolean {
  return ['1', 'true', 'yes', 'on'].includes(value.trim().toLowerCase());
}

const formatBooleanEnv = (flag: boolean) => (flag ? '1' : '0');

/** The variables that silence the engine's telemetry, when any of the environments opts out. */
export function buildClaudeCodeTelemetryOptOutEnv(...envs: Env[]): Env {
  return envs.some((env) => telemetryOptedOut(env)) ? TELEMETRY_OPT_OUT : {};
}

/** The base, then the defaults, then the overrides. An empty override hides a value of the base. */
export function buildOstralSubprocessEnv(
  baseEnv: Env,
  envOverrides: Env = {},
  { argv = [], defaults }: { argv?: string[]; defaults?: Env } = {},
): Env {
  const env = { ...baseEnv, ...defaults, ...envOverrides };
  return {
    ...env,
    OSTRAL_DEBUG: formatBooleanEnv(argv.includes('--debug') || parseTruthyEnv(env.OSTRAL_DEBUG)),
    OSTRAL_APP_IS_PACKAGED: formatBooleanEnv(parseTruthyEnv(env.OSTRAL_APP_IS_PACKAGED)),
  };
}
