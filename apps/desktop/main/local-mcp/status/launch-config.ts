import { win32 } from 'node:path';
import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { buildStdioMcpEnvironment } from '@ostral/shared/mcp/stdio-transport';

/** Some shells do not pass on a variable that is named otherwise. */
const SHELL_VARIABLE_NAME = /^[A-Za-z_]\w*$/;

/** The engine would fill in each "${NAME}" once more, even one within a password. What this names is never set. */
const literal = (text: string) => text.replaceAll('${', `\${OSTRAL_NEVER_SET:-$}{`);

const literalValues = (values: Record<string, string>) =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, literal(value)]));

/**
 * The engine has Windows' shell run all but programs, by a line on which the path ends at its first blank. So a batch file
 * goes by its name alone, and its folder comes first on the search path.
 */
function startByName(command: string, env: Record<string, string>) {
  const { dir, base, ext } = win32.parse(command);
  if (!win32.isAbsolute(command) || /^\.(exe|com)$/i.test(ext)) return { command, env };
  // Windows itself spells it "Path", and of two spellings the engine's own would win.
  const isSearchPath = ([name]: [string, string]) => /^path$/i.test(name);
  const [, searchPath = ''] = Object.entries(env).findLast(isSearchPath) ?? [];
  const others = Object.entries(env).filter((variable) => !isSearchPath(variable));
  return { command: base, env: { ...Object.fromEntries(others), PATH: `${dir};${searchPath}` } };
}

/**
 * A server as the engine starts it. By itself the engine hands on little more than HOME and PATH, so the environment
 * of a check is spelled out: one that needs a proxy, a certificate or a display would pass the check and then fail.
 *
 * The engine also copies what a server writes to standard error, unredacted, into a log in the user's cache folder, and
 * has no switch for it. So a server is launched with that stream discarded; a check shows it, redacted. The shell
 * replaces itself with the server and reads none of its arguments. Windows has no shell that does either.
 */
export function toLaunchConfig(config: McpServerConfig): McpServerConfig {
  if (config.type !== 'stdio')
    return { ...config, ...(config.headers && { headers: literalValues(config.headers) }) };
  const { env = {} } = config;
  const command = literal(config.command);
  const args = config.args?.map(literal) ?? [];
  const launched = { ...config, command, args, env: literalValues(buildStdioMcpEnvironment(env)) };
  if (process.platform === 'win32') return { ...launched, ...startByName(command, launched.env) };
  if (!Object.keys(env).every((name) => SHELL_VARIABLE_NAME.test(name))) return launched;
  return { ...launched, command: '/bin/sh', args: ['-c', 'exec "$0" "$@" 2>/dev/null', command, ...args] };
}
