// The application as `npm start` runs it, with a scripted user in front of its dialogs and openers.
import { createChromiumHost } from '@ostral/host/chromium/chromium-host';
import type { Host } from '@ostral/host/host';
import { readHostOptions } from '../../../apps/desktop/launcher/host-options';
import { launchWithHeadStart } from '../../../apps/desktop/launcher/launch-with-head-start';
import { ScriptedDesktop } from '../scripted-desktop';
import { ScriptedForeground } from '../scripted-foreground';
import { pretendFloating } from './pretend-floating';
import { acceptRemoteControl } from './remote-control';

const desktop = new ScriptedDesktop();
const foreground = new ScriptedForeground();
const host: Host = createChromiumHost({
  ...readHostOptions(import.meta.dirname),
  opensFirstWindowEarly: true,
  browserArgs: JSON.parse(process.env.OSTRAL_E2E_BROWSER_ARGS ?? '[]'),
  replace: {
    dialogs: desktop.dialogs,
    shell: desktop.shell,
    notifications: desktop.notifications,
    ...(process.env.OSTRAL_E2E_FOREGROUND === '1' &&
      foreground.facets((options) => pretendFloating(host.windows.createOverlay(options)))),
  },
});
acceptRemoteControl(host, desktop, foreground);

/** The same host, taking itself for a package that is installed in that folder. */
function asPackage(folder: string): Host {
  const paths = { ...host.app.paths, application: folder, packageResources: folder };
  return { ...host, app: { ...host.app, isPackaged: true, paths } };
}

const packageFolder = process.env.OSTRAL_E2E_PACKAGE_FOLDER;
void launchWithHeadStart(packageFolder ? asPackage(packageFolder) : host);
