import { withDeadline } from '@ostral/core/async/with-deadline';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { sessionLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { DevtoolsConnection } from './devtools-connection';
import { BINDING_NAME, INJECTED_SCRIPT } from './focus-page-script';

const SETUP_TIMEOUT_MS = 3000;

export interface FocusSuppressorHandle {
  dispose(): void;
}

const attachedPage = z.object({
  sessionId: z.string(),
  targetInfo: z.object({ type: z.enum(['page', 'iframe']) }),
});
const reportedAddress = z.object({ name: z.literal(BINDING_NAME), payload: z.string() });

const warn = (text: string) => sessionLog.warn(`[chrome-focus-suppressor] ${text}`);
const warnFailure = (what: string) => (error: unknown) => warn(`${what}: ${toErrorMessage(error)}`);

async function configurePageSession(connection: DevtoolsConnection, sessionId: string): Promise<void> {
  const send = (method: string, params = {}) => connection.send(method, params, sessionId);
  await send('Runtime.enable');
  await send('Page.enable');
  await send('Runtime.addBinding', { name: BINDING_NAME });
  await send('Page.addScriptToEvaluateOnNewDocument', { source: INJECTED_SCRIPT, runImmediately: true });
  await send('Runtime.evaluate', { expression: INJECTED_SCRIPT, awaitPromise: false });
}

/** Any page can call the binding itself, so the address is checked again here. */
async function openInBackground(connection: DevtoolsConnection, address: string): Promise<void> {
  const url = URL.parse(address);
  if (url?.protocol !== 'https:') {
    warn(url ? `Rejected non-https scheme: ${url.protocol}` : 'Rejected unparseable url');
    return;
  }
  await connection.send('Target.createTarget', { url: url.href, background: true });
  sessionLog.info(
    `[chrome-focus-suppressor] Re-opened blank-target nav in background: ${url.origin}${url.pathname}`,
  );
}

/** Makes links that ask for a new tab open it in the background, so that Chrome does not jump to the front. */
export async function installChromeFocusSuppressor(webSocketUrl: URL): Promise<FocusSuppressorHandle> {
  const connection: DevtoolsConnection = new DevtoolsConnection(webSocketUrl, {
    onLost: () => warn('WebSocket closed unexpectedly'),
    onEvent(method, params) {
      const page = method === 'Target.attachedToTarget' && attachedPage.safeParse(params).data;
      if (page)
        configurePageSession(connection, page.sessionId).catch(
          warnFailure(`configurePageSession failed for ${page.sessionId}`),
        );
      const report = method === 'Runtime.bindingCalled' && reportedAddress.safeParse(params).data;
      if (report)
        openInBackground(connection, report.payload).catch(warnFailure('Target.createTarget failed'));
    },
  });
  await connection.opened();
  // This attaches to the pages that are already open as well. Attaching to them again would open each link twice.
  const setUp = connection
    .send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true })
    .then(
      () =>
        sessionLog.info(
          '[chrome-focus-suppressor] Installed — auto-attach + click/window.open interceptors active',
        ),
      warnFailure('setAutoAttach failed'),
    );
  await withDeadline(setUp, SETUP_TIMEOUT_MS);
  return { dispose: () => connection.close() };
}
