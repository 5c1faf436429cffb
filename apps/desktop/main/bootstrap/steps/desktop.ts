/*
 * Ties the application to the desktop: the offer to move it, analytics with the signed-in user,
 * then broadcasts, links, thumbnails, the handset and the Linux protocol handler. The offer and
 * the reading of the sign-in are awaited, so the later steps wait for them, while the protocol
 * handler is started without waiting for its end.
 */
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { mainLog } from '@ostral/shared/logging/logger';
import { setUrlOpener } from '@ostral/shared/process/open-url';
import { initAnalytics, setAuthenticatedUserFromJwt } from '../../analytics/analytics';
import { setBroadcastWindows } from '../../ipc/broadcast';
import { ensureLinuxProtocolHandler } from '../../platform/linux-protocol-handler';
import { promptMoveToApplicationsFolder } from '../../platform/move-to-applications';
import { createThumbnailHandler } from '../../platform/thumbnails';
import type { Launch } from '../launch';

/** The Native Union POP handset, which serves as a push-to-talk button. */
const HANDSET = { vendorId: 11549, productId: 15 };

/** Everything that ties the application to the desktop and needs no service. */
export async function prepareDesktop({ host, settings, deepLinks, testControl }: Launch): Promise<void> {
  // An automated run has nobody to answer a dialog, and awaiting one would hold up the whole
  // start.
  if (!settings.strictSmokeMode && !testControl.enabled) await promptMoveToApplicationsFolder(host);
  initAnalytics(host.app);
  // A credential store that cannot be read counts as not signed in, so start-up goes on without an
  // analytics user.
  const signIn = await getCredentialManager()
    .getAuth()
    .catch(() => null);
  if (signIn) setAuthenticatedUserFromJwt(signIn.value);
  setBroadcastWindows(host.windows);
  setUrlOpener((url) => host.shell.openExternal(url));
  host.thumbnails.setHandler(createThumbnailHandler(host.thumbnails));
  mainLog.info('Registered thumbnail:// protocol handler');
  host.devices?.allowOnlyHidDevice(HANDSET);
  void ensureLinuxProtocolHandler(host.app, deepLinks.scheme);
}
