/*
 * Decides how the first windows appear, creates them, and then tells the user of data that could
 * not be read. The flags come from the environment and from the marker of a silent update, and are
 * passed to restored windows and to the login window alike. Queued deep links are drained only
 * after that, and the warnings come last. All of it runs inside one telemetry span.
 */
import { getPreUpdateSilent } from '@ostral/shared/config/update-markers';
import { mainLog } from '@ostral/shared/logging/logger';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { hasShownOnboardingIntro } from '../../intro/intro-overlay';
import { restoreWindows } from '../../window/initial-windows';
import type { LaunchFlags } from '../../window/window-behaviour';
import type { Services } from '../services';

function decideLaunchFlags({ host, testControl }: Services): LaunchFlags {
  const { OSTRAL_E2E_WINDOW_MODE, OSTRAL_DEV_WINDOW_MODE } = process.env;
  // The first non-empty value wins. The test variable counts only under test control and the
  // development variable only in an unpackaged application, so a packaged one without test control
  // ignores both and gets 'visible'.
  const mode =
    (testControl.enabled && OSTRAL_E2E_WINDOW_MODE) ||
    (!host.app.isPackaged && OSTRAL_DEV_WINDOW_MODE) ||
    'visible';
  const afterSilentUpdate = getPreUpdateSilent();
  if (afterSilentUpdate) mainLog.info('[startup] Silent post-update relaunch — windows will open unfocused');
  if (mode === 'hidden')
    mainLog.info('[startup] Hidden launch enabled — windows stay hidden after ready-to-show');
  else if (mode === 'unfocused')
    mainLog.info('[startup] Unfocused launch enabled — windows will show without stealing focus');
  else if (mode !== 'visible') mainLog.warn(`[startup] Ignoring unknown window mode ${mode}`);
  // A silent update and the mode count separately: 'hidden' after such an update sets both flags.
  // An unknown mode sets neither by itself, so it acts like 'visible'.
  return { silentLaunch: afterSilentUpdate || mode === 'unfocused', deferShow: mode === 'hidden' };
}

function createInitialWindows(
  { windowManager, introOverlay, settings, testControl }: Services,
  flags: LaunchFlags,
): void {
  // Sign-in and introduction are considered only when nothing was restored.
  if (restoreWindows(windowManager, flags)) return;
  mainLog.info('No workspaces found — app will show sign-in screen');
  // Any one of the four conditions is enough to go straight to the login window. Automated runs
  // must not get stuck at an introduction that waits for a person. The other branch creates no
  // login window here.
  if (hasShownOnboardingIntro() || settings.strictSmokeMode || settings.skipIntro || testControl.enabled) {
    mainLog.info('No workspaces — creating window for sign-in');
    windowManager.createLoginWindow(flags);
  } else {
    mainLog.info('First run — showing onboarding intro (login window will follow at handoff)');
    introOverlay.show();
  }
}

/** `unreadableConfig` is where a configuration file that did not load was put, which the user must hear of. */
export function openFirstWindows(services: Services, unreadableConfig: string | undefined): Promise<void> {
  const { host, windowManager, smoke } = services;
  const flags = decideLaunchFlags(services);
  return withSpan(
    'startup.create_windows',
    { 'launch.silent_relaunch': flags.silentLaunch, 'launch.deferred_show': flags.deferShow },
    (span) => {
      createInitialWindows(services, flags);
      const windowCount = windowManager.getAllWindows().length;
      smoke.trace('startup.windows-created', { windowCount });
      span.setAttribute('window.count', windowCount);
      // Has to follow the creation of windows, so that a link which started the application can
      // find a restored one.
      services.deepLinks.drain(services.deepLinkDeps);
      // The dialog is not awaited, so it neither delays start-up nor lengthens the span. Both
      // warnings can come up in one start, the one about settings being requested first.
      const warn = (message: string, detail: string) =>
        void host.dialogs.showMessageBox({ type: 'warning', message, detail, buttons: ['OK'] });
      if (unreadableConfig)
        warn(
          'Your settings could not be read, so the defaults are in use.',
          `The file was kept as ${unreadableConfig}. To get your settings back, quit, correct it and rename it to config.json.`,
        );
      const { damagedDatabase } = services.backend;
      if (damagedDatabase)
        warn(
          'Your drafts and tasks could not be read, and you have to sign in again.',
          `Your chats are still there. The damaged file was kept as ${damagedDatabase}. To get your drafts and tasks back, quit, and put a backup of backend.sqlite in its former place.`,
        );
    },
  );
}
