// The command of every MCP server that was installed from GitHub. It starts what the install registry names, in an
// environment built from nothing, and shares its standard streams with it.
import { toErrorMessage } from '@ostral/core/errors/error-message';
import {
  copyVariables,
  ENTRY_VARIABLES,
  isolatedEnvironment,
} from '@ostral/shared/local-mcp/install-environment';
import { readInstalls } from '@ostral/shared/local-mcp/install-registry';
import { killProcessTree } from '@ostral/shared/process/kill-process-tree';
import { spawn } from 'cross-spawn';

/** An install's own health check comes through here before the install is enabled. */
const RUNNABLE_STATES = ['installing', 'repairing', 'enabled'];
const PASSED_SIGNALS = ['SIGTERM', 'SIGINT', 'SIGHUP'] as const;
/** Shorter than a host waits before it kills the launcher, which would orphan the server. */
const STOP_GRACE_MS = 1500;

function refuse(message: string): never {
  process.stderr.write(`[ostral-github-mcp] ${message}\n`);
  process.exit(1);
}

function flagValue(name: string): string {
  const index = process.argv.indexOf(name);
  return (index >= 0 && process.argv[index + 1]) || refuse('Missing --install-id or --registry');
}

function findRecord(id: string, registryPath: string) {
  try {
    return readInstalls(registryPath).get(id);
  } catch (error) {
    refuse(`Could not read install registry: ${toErrorMessage(error)}`);
  }
}

const id = flagValue('--install-id');
const { state, lastHealthCheck, cacheDir, launch } =
  findRecord(id, flagValue('--registry')) ?? refuse(`Install ${id} was not found in the registry`);
if (!RUNNABLE_STATES.includes(state))
  refuse([`Install ${id} is ${state || 'unavailable'}`, lastHealthCheck?.message].filter(Boolean).join(': '));
if (!launch?.command || !Array.isArray(launch.args)) refuse(`Install ${id} has no launch command`);

/** What only the application's environment has is not for code from a repository, whatever variables that asks for. */
const given = process.env[ENTRY_VARIABLES]?.split(',');
const wanted = (launch.envKeys ?? []).filter((name) => !given || given.includes(name));

const server = spawn(launch.command, launch.args, {
  cwd: launch.cwd,
  env: {
    ...isolatedEnvironment(cacheDir),
    OSTRAL_GITHUB_MCP_INSTALL_ID: id,
    ...copyVariables(wanted),
  },
  stdio: 'inherit',
  windowsHide: true,
});

function passOn(signal: NodeJS.Signals): void {
  killProcessTree(server.pid, signal);
  setTimeout(() => killProcessTree(server.pid), STOP_GRACE_MS).unref();
}

for (const signal of PASSED_SIGNALS) process.on(signal, passOn);
server.on('error', (error) => refuse(`Could not start MCP process: ${error.message}`));
server.on('exit', (code, signal) => {
  if (!signal) process.exit(code ?? 0);
  process.exitCode = 1;
  process.off(signal, passOn).kill(process.pid, signal);
});
