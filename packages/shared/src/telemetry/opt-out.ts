/** Whether the user has turned off telemetry and product analytics. */
export function telemetryOptedOut(env: NodeJS.ProcessEnv = process.env): boolean {
  return env.OSTRAL_DISABLE_TELEMETRY === '1';
}
