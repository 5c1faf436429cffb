import type { AppFacet } from '@ostral/host/facets/app';

const DEFAULT_BEACON_TIMEOUT_MS = 30_000;

export type LaunchSettings = ReturnType<typeof readLaunchSettings>;

/** What this launch was told. A variable goes before its command-line form, and an empty value is none. */
export function readLaunchSettings(
  { argv, isPackaged }: Pick<AppFacet, 'argv' | 'isPackaged'>,
  env = process.env,
) {
  const optionFor = (variable: string) => `--${variable.toLowerCase().replaceAll('_', '-')}`;
  const isOn = (variable: string) => env[variable] === '1' || argv.includes(optionFor(variable));
  function read(variable: string): string | undefined {
    const prefix = `${optionFor(variable)}=`;
    return (
      env[variable] || argv.find((argument) => argument.startsWith(prefix))?.slice(prefix.length) || undefined
    );
  }

  const smoke = {
    quitAfterInit: isOn('OSTRAL_SMOKE_QUIT_AFTER_INIT'),
    sentinelFile: read('OSTRAL_SMOKE_SENTINEL_FILE'),
    traceFile: read('OSTRAL_SMOKE_TRACE_FILE'),
    beaconTimeoutMs: Number(env.OSTRAL_SMOKE_RENDERER_BEACON_TIMEOUT_MS) || DEFAULT_BEACON_TIMEOUT_MS,
    agentPrompt: read('OSTRAL_SMOKE_AGENT_PROMPT'),
    agentSentinelFile: read('OSTRAL_SMOKE_AGENT_SENTINEL_FILE'),
    agentApiKeyFile: read('OSTRAL_SMOKE_AGENT_API_KEY_FILE'),
  };
  return {
    appName: read('OSTRAL_APP_NAME') ?? (isPackaged ? 'Ostral' : 'Ostral Dev'),
    smoke,
    /** Nobody is there to answer a prompt, and a failed start must show in the exit code. */
    strictSmokeMode: smoke.quitAfterInit || smoke.agentPrompt !== undefined,
    skipIntro: env.OSTRAL_E2E_SKIP_ONBOARDING_INTRO === '1',
    bypassLock:
      env.OSTRAL_E2E_BYPASS_SINGLE_INSTANCE_LOCK === '1' || isOn('OSTRAL_SMOKE_BYPASS_SINGLE_INSTANCE_LOCK'),
  };
}
