import type { ChildProcess } from 'node:child_process';
import { subscribe, unsubscribe } from 'node:diagnostics_channel';
import { onTestFinished } from 'vitest';

export const isRunning = ({ exitCode, signalCode }: ChildProcess) => exitCode === null && signalCode === null;

/** The processes of the agent engines that the running test starts from now on, the latest last. */
export function watchEngines(): ChildProcess[] {
  const engines: ChildProcess[] = [];
  function onChildCreated(message: unknown): void {
    const child = (message as { process: ChildProcess }).process;
    child.once('spawn', () => {
      if (child.spawnargs.includes('stream-json')) engines.push(child);
    });
  }
  subscribe('child_process', onChildCreated);
  onTestFinished(() => void unsubscribe('child_process', onChildCreated));
  return engines;
}
