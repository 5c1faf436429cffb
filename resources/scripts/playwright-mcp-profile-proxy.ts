// Runs the Playwright MCP server while holding the lease of its Chrome profile, which only one browser can have open.
import { createInterface } from 'node:readline';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { killProcessTree } from '@ostral/shared/process/kill-process-tree';
import { spawn } from 'cross-spawn';
import { PlaywrightProfileLease } from './playwright-proxy/lease';
import { log } from './playwright-proxy/log';
import { type ProxyOptions, readProxyOptions } from './playwright-proxy/options';
import { CHILD_STOP_GRACE_MS, processStartTime } from './playwright-proxy/processes';

const SIGNAL_EXIT_CODES = { SIGHUP: 129, SIGINT: 130, SIGTERM: 143 };

function run(options: ProxyOptions): void {
  const lease = new PlaywrightProfileLease(options);
  lease.acquire();
  const child = spawn(options.command, options.args, { windowsHide: true });
  let shutdownCode: number | undefined;

  function exit(code: number): void {
    clearInterval(heartbeat);
    // Leaves alone a lease that has passed to another proxy.
    lease.release();
    process.stdout.write('', () => process.exit(code));
  }

  function cleanupAndExit(code: number, reason?: string): void {
    if (shutdownCode !== undefined) return;
    shutdownCode = code;
    clearInterval(heartbeat);
    if (reason) log(reason);
    killProcessTree(child.pid, 'SIGTERM');
    setTimeout(() => {
      killProcessTree(child.pid);
      exit(code);
    }, CHILD_STOP_GRACE_MS);
  }

  const heartbeat = setInterval(() => {
    if (!lease.renew())
      cleanupAndExit(1, 'Lease no longer owned by this proxy; stopping Playwright MCP child');
  }, options.heartbeatMs);

  child.on('error', (error) => {
    log(`Could not start Playwright MCP child: ${error.message}`);
    exit(1);
  });
  child.on('exit', (code, signal) => {
    if (shutdownCode === undefined && signal) log(`Playwright MCP child exited by signal ${signal}`);
    exit(shutdownCode ?? code ?? 1);
  });
  for (const [signal, code] of Object.entries(SIGNAL_EXIT_CODES))
    process.on(signal, () => cleanupAndExit(code));
  process.on('uncaughtException', (error) => cleanupAndExit(1, toErrorMessage(error)));

  if (child.pid && !lease.renew({ childPid: child.pid, childStartedAt: processStartTime(child.pid) }))
    cleanupAndExit(1, 'Lease no longer owned after child launch; stopping Playwright MCP child');

  // What arrives for a child that no longer reads is dropped; its exit ends the proxy.
  child.stdin.on('error', () => undefined);
  process.stdin.on('end', () => cleanupAndExit(0)).on('close', () => cleanupAndExit(0));
  process.stdin.pipe(child.stdin);
  child.stdout.pipe(process.stdout);
  child.stderr.pipe(process.stderr);
}

/** A host that hides the error output learns the reason from the answer, if the answer reaches it before the exit. */
async function refuse(message: string): Promise<never> {
  log(message);
  for await (const line of createInterface({ input: process.stdin })) {
    const { id } = JSON.parse(line);
    const answer = { jsonrpc: '2.0', id, error: { code: -32_000, message } };
    if (id !== undefined) process.stdout.write(`${JSON.stringify(answer)}\n`);
  }
  process.exit(1);
}

try {
  run(readProxyOptions(process.argv.slice(2)));
} catch (error) {
  refuse(toErrorMessage(error)).catch(() => process.exit(1));
}
