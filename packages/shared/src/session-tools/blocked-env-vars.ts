const BLOCKED_ENV_VARS = new Set([
  'ANTHROPIC_API_KEY',
  'ANTHROPIC_AUTH_TOKEN',
  'CLAUDE_CODE_OAUTH_TOKEN',
  'AWS_ACCESS_KEY_ID',
  'AWS_SECRET_ACCESS_KEY',
  'AWS_SESSION_TOKEN',
  'GOOGLE_API_KEY',
  'STRIPE_SECRET_KEY',
  'NPM_TOKEN',
  'FAL_KEY',
]);
const BLOCKED_ENV_VAR_SUFFIXES = ['_API_KEY', '_TOKEN', '_SECRET', '_SECRET_KEY'];

/** Whether a variable holds a credential, which a process that a tool starts must not inherit. */
export function isBlockedEnvVar(name: string): boolean {
  return BLOCKED_ENV_VARS.has(name) || BLOCKED_ENV_VAR_SUFFIXES.some((suffix) => name.endsWith(suffix));
}
