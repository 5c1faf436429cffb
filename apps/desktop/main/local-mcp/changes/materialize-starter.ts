import { basename, join } from 'node:path';
import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { PLAYWRIGHT_PROFILE_PROXY } from '@ostral/core/local-mcp/server-key';
import { getOstralChromeProfileDir } from '../../chrome/chrome-profile';
import type { LocalMcpRuntimeKey } from '../runtime-path';
import type { LocalMcpWorkspace } from '../workspace';

export interface StarterRuntime {
  resolveRuntimePath?(key: LocalMcpRuntimeKey): string;
  /** The variables without which the application's executable would not act as a script runtime. */
  scriptRuntimeEnv?: Record<string, string>;
}

const HELPER_SCRIPTS: Record<string, LocalMcpRuntimeKey> = {
  [PLAYWRIGHT_PROFILE_PROXY]: 'playwrightMcpProfileProxy',
  'github-mcp-launcher.js': 'githubMcpLauncher',
};

/** An entry names the application's helper scripts as they lay when it was written. An update or a start can move them. */
export function withTodaysHelperPaths(
  config: McpServerConfig,
  { resolveRuntimePath, scriptRuntimeEnv }: StarterRuntime,
): McpServerConfig {
  if (config.type !== 'stdio') return config;
  const [script = '', ...args] = config.args ?? [];
  const helper = HELPER_SCRIPTS[basename(script)];
  if (!helper || !resolveRuntimePath) return config;
  return {
    ...config,
    command: resolveRuntimePath('bunBinary'),
    args: [resolveRuntimePath(helper), ...args],
    env: { ...config.env, ...scriptRuntimeEnv },
  };
}

type Workspace = Pick<LocalMcpWorkspace, 'id' | 'rootPath'>;

/** Each is computed only when a text names it. Any other placeholder stays, for the user to fill. */
const PRODUCT_PLACEHOLDERS: Record<
  string,
  (workspace: Workspace, runtime: StarterRuntime) => string | undefined
> = {
  OSTRAL_MCP_WORKSPACE_ROOT: ({ rootPath }) => rootPath,
  OSTRAL_MCP_WORKSPACE_ID: ({ id }) => id,
  OSTRAL_CHROME_PROFILE_DIR: () => getOstralChromeProfileDir(),
  OSTRAL_PLAYWRIGHT_PROFILE_DIR: ({ rootPath }) => join(rootPath, 'playwright-profile'),
  OSTRAL_PLAYWRIGHT_LOCK_ROOT: ({ rootPath }) => join(rootPath, '.ostral', 'playwright', 'locks'),
  OSTRAL_PLAYWRIGHT_PROXY_COMMAND: (_, runtime) => runtime.resolveRuntimePath?.('bunBinary') ?? 'bun',
  OSTRAL_PLAYWRIGHT_PROXY_PATH: (_, runtime) => runtime.resolveRuntimePath?.('playwrightMcpProfileProxy'),
};

/** A starter's entry for one workspace. */
export function materializeStarterConfig(
  config: McpServerConfig,
  workspace: Workspace,
  runtime: StarterRuntime = {},
): McpServerConfig {
  const fill = (text: string) =>
    text.replace(
      /\$\{(OSTRAL_\w+)\}/g,
      (whole, name: string) => PRODUCT_PLACEHOLDERS[name]?.(workspace, runtime) ?? whole,
    );
  const fillAll = (values: Record<string, string>) =>
    Object.fromEntries(Object.entries(values).map(([name, value]) => [name, fill(value)]));
  const auth = config.authType && { authType: config.authType };

  if (config.type !== 'stdio') {
    const { type, url, headers } = config;
    return { type, url: fill(url), ...(headers && { headers: fillAll(headers) }), ...auth };
  }
  const { command, args } = config;
  const env = {
    ...(command.includes('OSTRAL_PLAYWRIGHT_PROXY_COMMAND') && runtime.scriptRuntimeEnv),
    ...config.env,
  };
  return {
    type: 'stdio',
    command: fill(command),
    ...(args && { args: args.map(fill) }),
    ...(Object.keys(env).length > 0 && { env: fillAll(env) }),
    ...auth,
  };
}
