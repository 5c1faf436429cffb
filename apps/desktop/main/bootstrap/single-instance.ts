import type { Host } from '@ostral/host/host';
import { restoreAndFocus } from '../window/window-manager';
import type { EarlyLaunch } from './launch';

/** Someone who opens a fresh download wants to install it, and would otherwise see nothing happen. */
async function explainRunningCopy({ app, applicationsFolder, dialogs }: Host): Promise<void> {
  if (!app.isPackaged || !applicationsFolder || applicationsFolder.containsApplication()) return;
  await app.whenReady();
  await dialogs.showMessageBox({
    type: 'info',
    message: `${app.getName()} is already running.`,
    detail: `Another copy of ${app.getName()} is already open. To install this download, quit the running copy (⌘Q), then open this file again.`,
    buttons: ['OK'],
  });
}

/** False when another instance runs; it has then been given this one's arguments, and this one quits. */
export async function becomeOnlyInstance({ host, settings, deepLinks }: EarlyLaunch): Promise<boolean> {
  const { app } = host;
  app.on('secondInstance', (argv) => {
    const [link] = deepLinks.linksIn(argv);
    if (link) return deepLinks.dispatchOrQueue(link, 'second-instance');
    const [first] = host.windows.getAll();
    if (first) restoreAndFocus(first);
  });
  if (settings.bypassLock || (await app.requestSingleInstanceLock())) return true;
  if (!app.isPackaged)
    console.info(
      'Ostral is already open. Quit it to start another version. If you have just quit it, it may still be sending a message.',
    );
  await explainRunningCopy(host).finally(() => app.quit());
  return false;
}
