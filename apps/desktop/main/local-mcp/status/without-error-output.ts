import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';

/** Some shells do not pass on a variable that is named otherwise. */
const SHELL_VARIABLE_NAME = /^[A-Za-z_]\w*$/;

/**
 * The engine copies what a server writes to standard error, unredacted, into a log in the user's cache folder, and
 * has no switch for it. So a server is launched with that stream discarded; a check shows it, redacted. The shell
 * replaces itself with the server and reads none of its arguments. Windows has no shell that does either.
 */
export function withoutErrorOutput(config: McpServerConfig): McpServerConfig {
  if (config.type !== 'stdio' || process.platform === 'win32') return config;
  const { command, args = [], env = {} } = config;
  if (!Object.keys(env).every((name) => SHELL_VARIABLE_NAME.test(name))) return config;
  return { ...config, command: '/bin/sh', args: ['-c', 'exec "$0" "$@" 2>/dev/null', command, ...args] };
}
