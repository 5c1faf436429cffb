/*
 * Assembles a small build folder in the home folder, out of links to the real build and an empty
 * index page, and opens one window on it that a test can control.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Host } from '@ostral/host/host';
import type { HostOptions } from '@ostral/host/host-options';
import { ScriptedDesktop } from '../scripted-desktop';
import { acceptRemoteControl } from './remote-control';

/** Runs a host with nothing on top: no handlers, and one window whose page is empty. */
export async function runBareHost(
  buildDir: string,
  createHost: (options: HostOptions) => Host,
): Promise<void> {
  // The process id keeps runs that share a home apart. Making a link that already exists would
  // throw.
  const build = join(homedir(), `build-${process.pid}`);
  mkdirSync(join(build, 'pages'), { recursive: true });
  for (const path of ['bridge', 'pages/assets', 'pages/host-dialog.html']) {
    symlinkSync(join(buildDir, path), join(build, path));
  }
  writeFileSync(join(build, 'pages/index.html'), '<!doctype html><title>Empty</title><body></body>');

  const paths = { application: build, build, resources: build };
  const host = createHost({
    paths,
    version: '1.0.0',
    getDataFolder: () => build,
    reportFailure: console.error,
  });
  // Comes before the lock is requested, so a test can also reach a process that is about to quit
  // for want of it.
  acceptRemoteControl(host, new ScriptedDesktop());
  host.app.setName('Bare Host');
  if (!(await host.app.requestSingleInstanceLock())) return host.app.quit();
  await host.app.whenReady();
  const window = host.windows.create({ page: { name: 'index' }, x: 40, y: 60, width: 900, height: 700 });
  window.on('readyToShow', () => window.show());
}
