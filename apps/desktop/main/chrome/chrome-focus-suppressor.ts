import { toErrorMessage } from '@ostral/core/errors/error-message';
import { sessionLog } from '@ostral/shared/logging/logger';
import type { DevtoolsConnection } from './devtools-connection';
import { BINDING_NAME, INJECTED_SCRIPT } from './focus-page-script';

const warn = (text: string) => sessionLog.warn(`[chrome-focus-suppressor] ${text}`);

/** Makes a page's links that ask for a new tab open it in the background, so that Chrome does not jump to the front. */
export function suppressFocus(
  send: (method: string, params?: object) => Promise<unknown>,
): Promise<unknown>[] {
  return [
    send('Runtime.enable'),
    send('Page.enable'),
    send('Runtime.addBinding', { name: BINDING_NAME }),
    send('Page.addScriptToEvaluateOnNewDocument', { source: INJECTED_SCRIPT, runImmediately: true }),
  ];
}

/** Any page can call the binding itself, so the address is checked again here. Never rejects. */
export async function openInBackground(connection: DevtoolsConnection, address: string): Promise<unknown> {
  const url = URL.parse(address);
  if (url?.protocol !== 'https:') {
    warn(url ? `Rejected non-https scheme: ${url.protocol}` : 'Rejected unparseable url');
    return undefined;
  }
  try {
    const created = await connection.send('Target.createTarget', { url: url.href, background: true });
    sessionLog.info(
      `[chrome-focus-suppressor] Re-opened blank-target nav in background: ${url.origin}${url.pathname}`,
    );
    return created;
  } catch (error) {
    warn(`Target.createTarget failed: ${toErrorMessage(error)}`);
    return undefined;
  }
}
