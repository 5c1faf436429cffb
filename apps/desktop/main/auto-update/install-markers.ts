/*
 * Checks across a restart whether an update took effect. Before an install the running version and
 * the time are stored, and the next launch compares them with its own version, records a telemetry
 * span and logs the outcome. An install done while the user was away is also announced to them.
 */
import type { Host } from '@ostral/host/host';
import {
  consumePreUpdateSilent,
  consumePreUpdateStartedAt,
  consumePreUpdateVersion,
  setPreUpdateSilent,
  setPreUpdateStartedAt,
  setPreUpdateVersion,
} from '@ostral/shared/config/update-markers';
import { mainLog } from '@ostral/shared/logging/logger';
import { recordEventSpan } from '../telemetry/event-span';

const OTA_DURATION_SANE_MAX_MS = 15 * 60_000;

/** Tells the next launch that an install began, so that it can check the outcome. */
export function storeInstallMarkers(runningVersion: string, silent = false): void {
  setPreUpdateVersion(runningVersion);
  setPreUpdateStartedAt(Date.now());
  if (silent) setPreUpdateSilent(true);
}

export function consumeInstallMarkers() {
  return {
    previousVersion: consumePreUpdateVersion(),
    startedAt: consumePreUpdateStartedAt(),
    silent: consumePreUpdateSilent(),
  };
}

export function verifyPostUpdateVersion({ app, notifications }: Pick<Host, 'app' | 'notifications'>): void {
  const { previousVersion, startedAt, silent } = consumeInstallMarkers();
  // Without a stored version no install began before this launch, so there is nothing to record.
  if (!previousVersion) return;
  // Tests for a change only, not for a certain target: 1.1.39 stored and 2.0.0 running is a
  // success, 1.1.39 twice is a failure.
  const success = previousVersion !== app.version;
  // 42,400 ms is reported as the duration and logged as 42s. Two days, or a negative value after
  // the clock was set back, goes into the raw attribute instead and is marked as not trustworthy.
  const duration = startedAt === null ? undefined : Date.now() - startedAt;
  // An install on quit is verified only when the user next starts the application, maybe days later.
  const trustworthy = duration !== undefined && duration >= 0 && duration <= OTA_DURATION_SANE_MAX_MS;
  const failure = success
    ? undefined
    : new Error(
        `Update did not land: expected version change from ${previousVersion}, still at ${app.version}`,
      );
  recordEventSpan(
    'auto-update.post-install-verify',
    {
      'update.previous_version': previousVersion,
      'app.version': app.version,
      'update.success': success,
      'update.was_silent': silent,
      'os.platform': app.platform,
      ...(trustworthy && { 'update.total_duration_ms': duration }),
      ...(!trustworthy &&
        duration !== undefined && {
          'update.total_duration_ms_raw': duration,
          'update.duration_trustworthy': false,
        }),
    },
    failure,
  );
  if (failure) {
    mainLog.warn(`[auto-update] ${failure.message}`);
    return;
  }
  mainLog.info(
    `[auto-update] Updated from v${previousVersion} to v${app.version}${trustworthy ? ` in ${Math.round(duration / 1000)}s` : ''}`,
  );
  // A failed update has returned above, so this announces successes only.
  if (silent && notifications.isSupported()) {
    notifications.show({
      title: 'Ostral updated',
      body: `Ostral updated to v${app.version} — you're on the latest version.`,
    });
  }
}
