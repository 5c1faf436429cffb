import type { Options } from '@anthropic-ai/claude-agent-sdk';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { ensureOstralSdkProcessEnv, ensureSdkConfig, getOstralSdkConfigDir } from './sdk-config';
import { buildClaudeCodeTelemetryOptOutEnv, buildOstralSubprocessEnv } from './subprocess-env';

/** How the engine is started. With none of the executable fields, the SDK finds its own. */
export interface SdkRuntimeConfig {
  pathToClaudeCodeExecutable?: string;
  /** A script runtime that runs the engine; it wins over `executableKind`. */
  executablePath?: string;
  executableKind?: Options['executable'];
  executableArgs?: string[];
  envDefaults?: Record<string, string>;
}

export interface LaunchEnvironment {
  envOverrides?: Record<string, string>;
  runtimeConfig?: SdkRuntimeConfig;
}

/** What every run of the engine starts from. Callers spread it first and add their own options. */
export function getDefaultOptions({ envOverrides, runtimeConfig = {} }: LaunchEnvironment = {}): Options {
  ensureSdkConfig();
  ensureOstralSdkProcessEnv();

  const defaults = {
    CLAUDECODE: '',
    ENABLE_TOOL_SEARCH: '1',
    // Its maker can switch parts of the engine on and off from afar. Without this, one whose telemetry is on offers the
    // model tools that the provider refuses, and with each the whole request.
    DISABLE_GROWTHBOOK: '1',
    // Below this the engine leaves an MCP result whole, so that the hook for large results can save all of it.
    MAX_MCP_OUTPUT_TOKENS: '10000000',
    // Otherwise the engine asks the model for a title of its own, which the user pays for and never sees.
    CLAUDE_CODE_DISABLE_TERMINAL_TITLE: '1',
    // Gives the model the to-do list that the chat can show, in place of tasks that only the model sees.
    CLAUDE_CODE_ENABLE_TASKS: '0',
    // Each message names the folder in which the agent's commands start, so a "cd" must not outlast its command.
    CLAUDE_BASH_MAINTAIN_PROJECT_WORKING_DIR: '1',
    // On Windows, Python would read and write texts in the code page of the system, which lacks most names.
    PYTHONUTF8: process.env.PYTHONUTF8 ?? '1',
    CLAUDE_CONFIG_DIR: getOstralSdkConfigDir(),
    ...runtimeConfig.envDefaults,
  };
  const env = buildOstralSubprocessEnv(process.env, envOverrides, { argv: process.argv, defaults });
  return withoutUndefined({
    env: { ...env, ...buildClaudeCodeTelemetryOptOutEnv(process.env, env) },
    executableArgs: runtimeConfig.executableArgs,
    pathToClaudeCodeExecutable: runtimeConfig.pathToClaudeCodeExecutable || undefined,
    // The SDK spawns this value as a command, so a path serves as well as the names that its type lists.
    executable: (runtimeConfig.executablePath || runtimeConfig.executableKind) as Options['executable'],
  });
}
