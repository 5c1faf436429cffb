/*
 * Runs the post-update version check and starts the idle installer on each launch, then schedules
 * update checks only where the host offers updates. The checks come at once, after a random delay
 * below ten minutes, and every fifteen minutes from there.
 */
import { mainLog } from '@ostral/shared/logging/logger';
import { verifyPostUpdateVersion } from '../../auto-update/install-markers';
import type { Services } from '../services';

const CHECK_INTERVAL_MS = 15 * 60_000;
/** Spreads the checks of installations that all start at the same hour. */
const CHECK_JITTER_MS = 10 * 60_000;

export function startUpdates({ host, updateService, idleInstaller }: Services): void {
  verifyPostUpdateVersion(host);
  idleInstaller.start();
  if (!host.updates) {
    mainLog.info(
      `[auto-update] Skipping auto-update ${host.app.isPackaged ? 'without a release feed' : 'in dev mode'}`,
    );
    return;
  }
  const check = () => void updateService.checkForUpdates();
  check();
  // A draw of 0.5 puts the second check at 5 minutes and the next at 20; unref keeps neither timer
  // holding the process open.
  setTimeout(
    () => {
      check();
      setInterval(check, CHECK_INTERVAL_MS).unref();
    },
    Math.floor(Math.random() * CHECK_JITTER_MS),
  ).unref();
}
