/*
 * Carries out what the user asks for in the quick panel. `start` picks a workspace, takes a
 * screenshot if allowed, creates a session, stores the picture under that session, shows it and
 * then sends the prompt. Each step needs the one before it: storing needs the session's id, and
 * sending needs the stored files. A missing picture never stops a task, while a missing workspace
 * or session does, and the caller then gets a refusal with a text instead of an exception.
 */
import type { AppSessionSummary, QuickTaskResult } from '@ostral/contract/floating-sprite';
import { buildSessionRoute, serializeWindowRouteMatch } from '@ostral/contract/routes/window-route';
import type { QuickTask } from '@ostral/contract/rpc/floating-sprite';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { isWaitingForUser } from '@ostral/core/sessions/waiting-for-user';
import { compactWhitespace } from '@ostral/core/text/compact-whitespace';
import type { Host } from '@ostral/host/host';
import { getDefaultWorkspace, getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { storeAttachmentToDisk } from '../../attachments/store-attachment';
import type { HeartbeatService } from '../../heartbeat/heartbeat-service';
import type { SessionManager } from '../../sessions/session-manager';
import type { WindowManager } from '../../window/window-manager';
import type { WorkspaceContextController } from '../../workspace/workspace-context-controller';
import type { FocusedAppSnapshot } from '../focus/focused-app';
import { followLog } from '../follow-log';
import { captureFocusedWindowPng, getScreenPermissionStatus } from '../screen-capture';

/**
 * A name of 48 characters stays whole; one of 49 is cut to 45 plus the ellipsis, so 46.
 */
const MAX_NAME_CHARS = 48;
const CUT_NAME_CHARS = 45;
const MAX_APP_SESSIONS = 5;

export interface QuickTaskDeps {
  host: Host;
  heartbeatService: Pick<HeartbeatService, 'getCachedSettings'>;
  sessionManager: Pick<SessionManager, 'createSession' | 'sendMessage' | 'getSessions' | 'context'>;
  windowManager: Pick<WindowManager, 'getLastActiveWindow' | 'getWorkspaceForWindow'>;
  workspaceContextController: Pick<WorkspaceContextController, 'openInWorkspace'>;
}

const refused = (error: string): QuickTaskResult => ({ success: false, error });

function deriveSessionName(prompt: string): string {
  // Spreading splits by code point, so the cut cannot leave half of a surrogate pair, as slicing
  // the string could.
  const characters = [...compactWhitespace(prompt)];
  return characters.length > MAX_NAME_CHARS
    ? `${characters.slice(0, CUT_NAME_CHARS).join('')}…`
    : characters.join('');
}

function buildScreenshotName({ ownerName }: FocusedAppSnapshot): string {
  // Each run of other characters becomes one hyphen, so `Google Chrome` gives `Google-Chrome`. A
  // name without any Latin letter or digit, such as `微信`, shrinks to nothing and `window` takes
  // its place.
  const app = ownerName.replace(/[^A-Za-z0-9-]+/g, '-').replace(/^-|-$/g, '');
  return `ostral-${app || 'window'}-${Date.now()}.png`;
}

function skipScreenshot(reason: 'no_snapshot' | 'permission' | 'capture_failed'): undefined {
  followLog.warn('a quick task goes without its screenshot', { reason });
}

async function storeScreenshot(
  app: Host['app'],
  workspaceId: string,
  sessionId: string,
  screenshot: FileAttachment,
) {
  // An unknown workspace and a failed write both give an empty list, so the message can still go
  // out with the picture itself.
  const workspace = getWorkspaceByNameOrId(workspaceId);
  try {
    return workspace ? [await storeAttachmentToDisk(app, workspace.rootPath, sessionId, screenshot)] : [];
  } catch (error) {
    followLog.warn('failed to store the screenshot of a quick task', error);
    return [];
  }
}

/** What the quick panel does in the main window: it starts, lists and opens sessions. */
export class QuickTasks {
  constructor(private readonly deps: QuickTaskDeps) {}

  /** One rule for everything the panel does, so that a task is listed and opened where it was started. */
  get workspaceId(): string | undefined {
    const { windowManager, heartbeatService } = this.deps;
    const window = windowManager.getLastActiveWindow();
    // The workspace of the last active window comes first, then the first one in the heartbeat
    // settings that still resolves, then the default. The lookup in `find` matters because the
    // settings can name a workspace that no longer exists.
    return (
      (window && windowManager.getWorkspaceForWindow(window.id)) ??
      heartbeatService.getCachedSettings()?.workspaceIds.find((id) => getWorkspaceByNameOrId(id)) ??
      getDefaultWorkspace()?.id
    );
  }

  get mayUseScreen(): boolean {
    // Settings that are not cached yet count as a no.
    return this.deps.heartbeatService.getCachedSettings()?.global.useScreenContext === true;
  }

  /** Answers once the session shows; its first message is still on its way then. */
  async start({ prompt, attachScreenshot }: QuickTask, app?: FocusedAppSnapshot): Promise<QuickTaskResult> {
    const { sessionManager } = this.deps;
    const { workspaceId } = this;
    if (!workspaceId) return refused('No Ostral workspace available. Open Ostral and pick a workspace.');
    // Both the user's choice for this task and the general setting must allow it. The capture
    // comes before `show`, which brings the main window forward.
    const screenshot = attachScreenshot && this.mayUseScreen ? await this.takeScreenshot(app) : undefined;

    // The catch logs the error and leaves `session` undefined, which the next check turns into a
    // refusal.
    const session = await sessionManager
      .createSession(workspaceId, { name: deriveSessionName(prompt), contextBundleId: app?.bundleId })
      .catch((error: unknown) => followLog.error('failed to create the session of a quick task', error));
    if (!session) return refused('Could not create a new Ostral session.');

    const stored =
      screenshot && (await storeScreenshot(this.deps.host.app, workspaceId, session.id, screenshot));
    // The result of `show` is not used: the session exists by now, so the prompt is sent even if
    // the window could not be brought forward.
    this.show(workspaceId, buildSessionRoute(session.id));
    // Not awaited, so a failure here is only logged; the caller has already been told of success.
    sessionManager
      .sendMessage(session.id, prompt, screenshot && [screenshot], stored)
      .catch((error: unknown) => followLog.error('failed to send a quick task', error));
    return { success: true, sessionId: session.id };
  }

  async listAppSessions(bundleId: string | undefined): Promise<AppSessionSummary[]> {
    const { workspaceId } = this;
    if (!workspaceId || !bundleId) return [];
    const { sessionManager } = this.deps;
    const { actionCardService } = sessionManager.context.services;
    // Without the service, or when it fails, the drafters are unknown and the list is still built;
    // only pending requests then mark a chat as waiting.
    const drafters = await actionCardService?.listDrafters(workspaceId).catch(() => undefined);
    // Filtering comes before the cut, so hidden and archived sessions do not use up any of the
    // five places. The order is the one `getSessions` gives.
    return sessionManager
      .getSessions(workspaceId)
      .filter(
        ({ contextBundleId, hidden, isArchived }) => contextBundleId === bundleId && !hidden && !isArchived,
      )
      .slice(0, MAX_APP_SESSIONS)
      .map(({ id, name, preview, lastMessageAt, hasUnread, pendingUserActionRequests, runtime }) => ({
        id,
        name: name ?? null,
        preview: preview ?? null,
        lastMessageAt: lastMessageAt ?? 0,
        hasUnread: hasUnread === true,
        isWaitingForUser:
          isWaitingForUser(pendingUserActionRequests, runtime.pendingAuthRequests) ||
          drafters?.includes(id) === true,
        runtime,
      }));
  }

  openSession(sessionId: string): QuickTaskResult {
    return this.open(buildSessionRoute(sessionId), 'Could not open the session.');
  }

  /**
   * Encoding keeps the slug within one path segment: `a/b` becomes `a%2Fb` before the route is
   * built.
   */
  openIntegration(slug: string): QuickTaskResult {
    // The slug may be the model's, and must not reach any other route.
    const route = serializeWindowRouteMatch({ kind: 'source', sourceSlug: encodeURIComponent(slug) });
    return this.open(route, 'Could not open the integrations page.');
  }

  private open(route: string, failure: string): QuickTaskResult {
    const { workspaceId } = this;
    if (!workspaceId) return refused('No workspace is selected. Open Ostral and pick a workspace.');
    return this.show(workspaceId, route) ? { success: true } : refused(failure);
  }

  private show(workspaceId: string, route: string): boolean {
    try {
      this.deps.workspaceContextController.openInWorkspace({ workspaceId, route });
      this.deps.host.app.focus();
      return true;
    } catch (error) {
      followLog.warn('failed to bring the main window forward', error);
      return false;
    }
  }

  private async takeScreenshot(app: FocusedAppSnapshot | undefined): Promise<FileAttachment | undefined> {
    // Each check has its own reason in the log. The permission is tested here, although the
    // capture tests it again, because the capture gives the same `undefined` for a refusal and a
    // failure.
    if (!app) return skipScreenshot('no_snapshot');
    if (getScreenPermissionStatus(this.deps.host) !== 'granted') return skipScreenshot('permission');
    const png = await captureFocusedWindowPng(this.deps.host, app.windowId, 'attachment');
    if (!png) return skipScreenshot('capture_failed');
    // `size` counts the bytes of the PNG, not the longer base64 text: 300 bytes become 400
    // characters.
    return {
      type: 'image',
      path: '',
      name: buildScreenshotName(app),
      mimeType: 'image/png',
      size: png.length,
      base64: Buffer.from(png).toString('base64'),
    };
  }
}
