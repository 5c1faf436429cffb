import { ipcClient } from '../bridge-client/ipc-client';
import { navigate } from '../routes/navigation';
import { useDataStore } from '../stores/data/data-state';
import { workspaceStore } from '../stores/workspace/workspace-store';
import { rendererErrorReporter } from '../telemetry/error-reporter';
import { toastFailure } from '../ui/toast-failure';

/** One of the application's own links: "ostral://<workspace id>/<route>". */
function parseProductLink(url: string): { workspaceId: string; route: string } | null {
  const link = url.startsWith('ostral://') ? URL.parse(url) : null;
  return link?.pathname ? { workspaceId: link.host, route: link.pathname + link.search } : null;
}

/** Follows a link: the application's own in this window, any other in the system's browser. */
export async function openLink(url: string): Promise<void> {
  const link = parseProductLink(url);
  if (link) {
    // Another workspace's session loads only in a window that shows that workspace.
    const namesWorkspace = useDataStore.getState().workspaces.some(({ id }) => id === link.workspaceId);
    if (namesWorkspace) await workspaceStore.show(link.workspaceId, link.route);
    else navigate(link.route);
    return;
  }
  try {
    await ipcClient.openUrl(url);
  } catch (error) {
    toastFailure('Could not open link', error);
    rendererErrorReporter.reportError('Failed to open URL', error, { 'error.type': 'open_url_failed' });
  }
}
