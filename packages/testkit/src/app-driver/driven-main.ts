// The application as `npm start` runs it, with a scripted user in front of its dialogs and openers.
import { createChromiumHost } from '@ostral/host/chromium/chromium-host';
import { readHostOptions } from '../../../../apps/desktop/launcher/host-options';
import { launch } from '../../../../apps/desktop/launcher/launch';
import { ScriptedDesktop } from '../scripted-desktop';
import { acceptRemoteControl } from './remote-control';

const desktop = new ScriptedDesktop();
const host = createChromiumHost({
  ...readHostOptions(import.meta.dirname),
  browserArgs: JSON.parse(process.env.OSTRAL_E2E_BROWSER_ARGS ?? '[]'),
  replace: { dialogs: desktop.dialogs, shell: desktop.shell, notifications: desktop.notifications },
});
acceptRemoteControl(host, desktop);
void launch(host);
