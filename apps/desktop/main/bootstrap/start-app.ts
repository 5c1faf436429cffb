/*
 * Takes the main process from launch to running services in a fixed order. A synchronous part puts
 * logging, failure handling and deep links in place, then the shell environment is loaded and the
 * instance lock decided. Only the sole instance goes on to quit handling, readiness of the host,
 * the backend configuration and telemetry. `onAppReady` does the rest and hands the services back
 * through a callback, into a variable that the quit handler reads.
 */
import { join } from 'node:path';
import { withoutQuery } from '@ostral/core/links/without-query';
import type { Host } from '@ostral/host/host';
import { ensureOstralSdkProcessEnv } from '@ostral/shared/agent/launch/sdk-config';
import { enableDebug } from '@ostral/shared/logging/debug';
import { setErrorReporter } from '@ostral/shared/logging/error-reporter';
import { getLogFilePath, initializeLogging, isDebugMode } from '@ostral/shared/logging/logger';
import { setBundledAssetsRoot } from '@ostral/shared/paths/bundled-assets';
import { setPerfEnabled } from '@ostral/shared/perf/perf';
import { setMainTelemetryContext } from '@ostral/shared/telemetry/main-context';
import { recordError } from '@ostral/shared/telemetry/record-error';
import type { BackendConfig } from '../backend/backend-config';
import { resolveDeepLinkScheme } from '../deep-links/parse-deep-link';
import { loadShellEnv } from '../platform/shell-env';
import { followUserProxy } from '../platform/user-proxy';
import { reapEnginesAfterCrash } from '../runtime/engine-reaper';
import { initTelemetry } from '../telemetry/telemetry';
import { TestControlState } from '../test-control/test-control-state';
import { onAppReady } from './app-ready';
import { DeepLinkQueue } from './deep-link-queue';
import type { EarlyLaunch } from './launch';
import { readLaunchSettings } from './launch-settings';
import { Lifecycle } from './lifecycle';
import { handleProcessFailures } from './process-failures';
import { handleQuit } from './quit';
import type { Services } from './services';
import { becomeOnlyInstance } from './single-instance';
import { SmokeRun } from './smoke-run';

function startLogging({ app }: Host): void {
  initializeLogging({
    isPackaged: app.isPackaged,
    logDir: join(app.getUserDataPath(), 'logs'),
    argv: app.argv,
  });
  setErrorReporter(recordError);
  // The path is asked for only after `initializeLogging` has been given the folder.
  setMainTelemetryContext({ logFilePath: getLogFilePath() });
  if (!isDebugMode()) return;
  // The variable goes beside the in-process switches because child processes that inherit the
  // environment can see it, and they cannot see the switches.
  process.env.OSTRAL_DEBUG = '1';
  enableDebug();
  setPerfEnabled(true);
}

function collectDeepLinks({ host, deepLinks }: EarlyLaunch): void {
  // A host may have no deep-link support, hence the optional calls. Links on the command line are
  // queued below in either case.
  host.deepLinks?.registerScheme(deepLinks.scheme);
  host.deepLinks?.onOpenUrl((url) => deepLinks.dispatchOrQueue(url, 'open-url'));
  deepLinks.queueColdStart(host.app.argv);
}

/** Nothing here may wait: the host can become ready, and deliver a deep link, at the first pause. */
function prepareLaunch(host: Host): EarlyLaunch {
  const { app } = host;
  const settings = readLaunchSettings(app);
  app.setName(settings.appName);
  process.env.OSTRAL_APP_IS_PACKAGED = app.isPackaged ? '1' : '0';
  setBundledAssetsRoot(app.paths.build);
  startLogging(host);
  const launch = {
    host,
    settings,
    lifecycle: new Lifecycle(),
    deepLinks: new DeepLinkQueue(resolveDeepLinkScheme(app.isPackaged)),
    smoke: new SmokeRun(host, settings.smoke),
    testControl: new TestControlState(),
  };
  // Arguments can hold deep links, so each passes through `withoutQuery` before it reaches the
  // trace file.
  launch.smoke.trace('bootstrap.module-evaluated', {
    argv: app.argv.map(withoutQuery),
    isPackaged: app.isPackaged,
    pid: process.pid,
    smokeQuitAfterInit: settings.smoke.quitAfterInit,
    smokeSentinelFile: settings.smoke.sentinelFile,
    strictSmokeMode: settings.strictSmokeMode,
  });
  handleProcessFailures(launch);
  collectDeepLinks(launch);
  return launch;
}

/** The main process's entry. Rejects only when the host cannot become ready, until which the backend is unknown. */
export async function startApp(host: Host, getBackendConfig: () => BackendConfig): Promise<void> {
  const { app } = host;
  const earlyLaunch = prepareLaunch(host);
  // It can name another configuration folder, and the lock is that folder's.
  await loadShellEnv(app);
  if (!(await becomeOnlyInstance(earlyLaunch))) return;

  // Stays undefined until `onAppReady` calls back. The quit handler gets a function rather than
  // the value, so a quit during start-up finds undefined and a later one finds the services.
  let services: Services | undefined;
  handleQuit(earlyLaunch, () => services);
  // The beacon listener is registered before any window is opened, so it needs a promise for a
  // start that has not happened yet.
  const started = Promise.withResolvers<void>();
  earlyLaunch.smoke.quitAfterBeacon(started.promise);
  followUserProxy();
  ensureOstralSdkProcessEnv();
  reapEnginesAfterCrash(app);
  await app.whenReady();
  // `getBackendConfig` is called only here, once the host is ready. Nothing above this line may
  // depend on the backend.
  const launch = { ...earlyLaunch, backend: getBackendConfig() };
  initTelemetry({
    backendUrl: launch.backend.backendUrl,
    appVersion: app.version,
    isPackaged: app.isPackaged,
  });

  const succeeded = await onAppReady(launch, (built) => {
    services = built;
  });
  // After a failed start the promise stays pending instead of rejecting, so the beacon handler
  // that awaits it writes no sentinel.
  if (succeeded) started.resolve();
}
