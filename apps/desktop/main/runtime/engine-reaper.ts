import { ChildProcess, spawn } from 'node:child_process';
import { subscribe } from 'node:diagnostics_channel';
import type { Writable } from 'node:stream';
import { isRecord } from '@ostral/core/json/is-record';
import type { AppFacet } from '@ostral/host/facets/app';
import { mainLog } from '@ostral/shared/logging/logger';
import { findRuntimePath, type RunningBuild } from './runtime-paths';

type App = RunningBuild & Pick<AppFacet, 'scriptRuntime'>;

const isEngine = ({ spawnargs }: ChildProcess) => spawnargs.includes('stream-json');

function startReaper(app: App): Writable | undefined {
  const script = findRuntimePath(app, 'engineReaper');
  if (!script) return undefined;
  const { command, env } = app.scriptRuntime;
  // Detached, so that the Ctrl+C which ends the application does not end it too.
  const reaper = spawn(command, [script], {
    env: { ...process.env, ...env },
    stdio: ['pipe', 'ignore', 'ignore'],
    detached: true,
  });
  const warn = (error: Error) => mainLog.warn('Agents would outlive a crash:', error.message);
  reaper.on('error', warn).unref();
  return reaper.stdin.on('error', warn);
}

/**
 * An engine whose application crashed goes on with its turn, running commands that nobody can see or stop. So a
 * small process is told of every engine, and ends them when this one is gone. Windows does that by itself.
 */
export function reapEnginesAfterCrash(app: App): void {
  const engines = new Set<ChildProcess>();
  let reaper: Writable | undefined;

  function report(): void {
    reaper ??= startReaper(app);
    reaper?.write(`${JSON.stringify([...engines].map(({ pid }) => pid))}\n`);
  }

  // The SDK does not tell which process it started.
  function onChildCreated(message: unknown): void {
    const child = isRecord(message) && message.process;
    if (!(child instanceof ChildProcess)) return;
    child.once('spawn', () => {
      if (!isEngine(child)) return;
      engines.add(child);
      report();
      child.once('exit', () => {
        engines.delete(child);
        report();
      });
    });
  }

  if (app.platform !== 'win32') subscribe('child_process', onChildCreated);
}
