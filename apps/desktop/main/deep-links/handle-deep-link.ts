import { withoutQuery } from '@ostral/core/links/without-query';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { mainLog } from '@ostral/shared/logging/logger';
import type { WebHandoffController } from '../auth/web-handoff';
import { type DeepLinkTarget, parseDeepLink } from './parse-deep-link';

export type DeepLinkResult = { success: true } | { success: false; error: string };

export interface DeepLinkDeps {
  windows: {
    /** Brings the application to the front, and restores and focuses its focused or first window. False without a window. */
    bringToFront(): boolean | Promise<boolean>;
    /** Brings the application to the front with the workspace's window, opened if need be, at the route. */
    openWorkspace(context: { workspaceId: string; route: string }): void | Promise<void>;
  };
  /** Gives nothing until start-up has built the controller. */
  getWebHandoffController(): Pick<WebHandoffController, 'handleDeepLinkCallback'> | undefined;
}

export async function handleDeepLinkTarget(
  target: DeepLinkTarget,
  deps: DeepLinkDeps,
): Promise<DeepLinkResult> {
  switch (target.kind) {
    case 'app-return':
      if (await deps.windows.bringToFront()) return { success: true };
      return { success: false, error: 'No open windows to receive browser return' };

    case 'auth-callback': {
      const controller = deps.getWebHandoffController();
      if (!controller) {
        mainLog.warn('[DeepLink] auth-callback arrived before WebHandoffController was wired');
        return { success: false, error: 'auth handoff controller not ready' };
      }
      const result = await controller.handleDeepLinkCallback(target);
      if (!result.success) return { success: false, error: `web-handoff: ${result.error}` };
      await deps.windows.bringToFront();
      return { success: true };
    }

    case 'workspace': {
      const { workspaceId, view = '/home' } = target;
      // Any web page can send a link, and opening a workspace also makes it the default one.
      if (!getWorkspaces().some((workspace) => workspace.id === workspaceId)) {
        return { success: false, error: `Workspace not found: ${workspaceId}` };
      }
      await deps.windows.openWorkspace({ workspaceId, route: view });
      return { success: true };
    }
  }
}

export async function handleDeepLink(
  link: string,
  scheme: string,
  deps: DeepLinkDeps,
): Promise<DeepLinkResult> {
  const target = parseDeepLink(link, scheme);
  if (!target) return { success: false, error: `Could not parse deep link: ${withoutQuery(link)}` };
  mainLog.info('[DeepLink] Handling:', target.kind);
  return handleDeepLinkTarget(target, deps);
}
