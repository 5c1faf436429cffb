/*
 * Checks for, downloads, installs and dismisses app updates through the platform's update service,
 * and keeps the outcome in the app store. Failures of the first three are reported and shown as a
 * toast, so callers get no rejection; a failed dismissal or background request is only logged. The
 * checker asks once for the current info and then follows pushed updates and progress until it is
 * unsubscribed.
 */
import type { UpdateInfo } from '@ostral/contract/update-info';
import { ipcClient } from '../../bridge-client/ipc-client';
import { platformServices } from '../../bridge-client/platform-services';
import { appToast } from '../../ui/app-toast';
import { toastFailure } from '../../ui/toast-failure';
import { type Unsubscribe, unsubscribeAll } from '../subscriptions';
import { reportAppFailure, useAppStore } from './app-store';

const { updates } = platformServices;

function showFailure(report: string, op: string, title: string, error: unknown): void {
  reportAppFailure(`[AppStore] ${report}`, op, error);
  toastFailure(title, error);
}

export async function checkForUpdates(): Promise<void> {
  try {
    const updateInfo = await updates.checkForUpdates();
    // Finding an update clears the dismissed version, so a check that the user asks for offers
    // even one dismissed before. Without an update, the dismissal stays.
    useAppStore.setState({ updateInfo, ...(updateInfo.available && { dismissedUpdateVersion: null }) });
    if (updateInfo.available) return;
    // A feed that did not answer has no update to offer either, and that is not the same as being up to date.
    if (updateInfo.downloadState === 'error') throw new Error(updateInfo.error);
    appToast.success("You're up to date", {
      description: `Version ${updateInfo.currentVersion} is the latest.`,
      duration: 3000,
    });
  } catch (error) {
    showFailure('Check for updates failed', 'checkForUpdates', 'Failed to check for updates', error);
  }
}

export async function downloadUpdate(): Promise<void> {
  try {
    useAppStore.setState({ updateInfo: await updates.downloadUpdate() });
  } catch (error) {
    showFailure('Download update failed', 'downloadUpdate', 'Failed to download update', error);
  }
}

export async function installUpdate(): Promise<void> {
  appToast.info('Installing update...', {
    description: 'The app will restart automatically.',
    duration: 5000,
  });
  try {
    const { fired } = await updates.installUpdate();
    // Nothing more to say when the installation has begun. Otherwise the message below corrects
    // the announcement of a restart.
    if (fired) return;
    appToast.info('The update is being downloaded again', { description: 'Restart once it is ready.' });
  } catch (error) {
    showFailure('Install update failed', 'installUpdate', 'Failed to install update', error);
  }
}

export function dismissUpdate(version: string): void {
  // The store changes first, so the page reacts at once. If the service then fails, the version
  // stays dismissed here all the same.
  useAppStore.setState({ dismissedUpdateVersion: version });
  updates
    .dismissUpdate(version)
    .catch((error: unknown) => console.warn('[AppStore] Failed to dismiss update:', error));
}

async function receive(updateInfo: UpdateInfo): Promise<void> {
  // Stored before the next request, so the new info is kept even if asking for the dismissed
  // version fails.
  useAppStore.setState({ updateInfo });
  useAppStore.setState({ dismissedUpdateVersion: await updates.getDismissedUpdateVersion() });
}

export function initUpdateChecker(): Unsubscribe {
  const warn = (error: unknown) => console.warn('[AppStore] Failed to get update info:', error);
  ipcClient.getUpdateInfo().then(receive).catch(warn);
  // Progress is merged into the info already held; while that is null, progress is dropped.
  return unsubscribeAll(
    updates.onUpdateAvailable((info) => void receive(info).catch(warn)),
    updates.onUpdateDownloadProgress((downloadProgress) =>
      useAppStore.setState(({ updateInfo }) => ({
        updateInfo: updateInfo && { ...updateInfo, downloadProgress },
      })),
    ),
  );
}
