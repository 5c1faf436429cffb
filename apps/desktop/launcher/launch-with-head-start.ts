import { enableCompileCache } from 'node:module';
import { join } from 'node:path';
import type { Host } from '@ostral/host/host';
import { readLaunchSettings } from '@ostral/main/bootstrap/launch-settings';

/** Only the instance that holds the lock may start a browser on the profile. */
async function startBrowser({ app }: Host): Promise<void> {
  const { appName, bypassLock } = readLaunchSettings(app);
  app.setName(appName);
  if (!bypassLock && !(await app.requestSingleInstanceLock())) return;
  app.whenReady().catch(reportedByStartUp);
}

/** The host remembers its answers, so start-up meets the same failure when it asks. */
function reportedByStartUp(): void {}

/** Launches on the Chromium host, whose browser starts while the main process's code is still loading. */
export async function launchWithHeadStart(host: Host): Promise<void> {
  enableCompileCache(join(host.app.paths.build, 'compile-cache'));
  await startBrowser(host).catch(reportedByStartUp);
  const { launch } = await import('./launch');
  await launch(host);
}
