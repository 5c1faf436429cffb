/*
 * Answers the calls that the floating sprite's interface makes to the main process. Each handler
 * that takes parameters parses them with a schema first, then passes the work to the sprite
 * window, to `QuickTasks` or to the suggestion code, and wraps the result with `ok`. The
 * application in question is mostly not sent by the caller: it comes from the sprite's latest
 * snapshot, read at the time of the call. Corner changes go to the sprite first and are then saved
 * in the background.
 */
import { ok } from '@ostral/contract/envelope';
import { type CornerChoice, MAX_INTERACTIVE_RECTS } from '@ostral/contract/floating-sprite';
import type { FloatingSpriteRpc } from '@ostral/contract/rpc/floating-sprite';
import { z } from 'zod';
import type { BackendFetch } from '../../backend/backend-fetch';
import type { HeartbeatService } from '../../heartbeat/heartbeat-service';
import type { Handlers } from '../../ipc/handlers';
import { requireReadiness } from '../../ipc/routes';
import type { WindowManager } from '../../window/window-manager';
import { followLog } from '../follow-log';
import { suggestFromActiveWindow } from '../suggestions/suggest-from-active-window';
import { SuggestionRequester } from '../suggestions/suggestion-requester';
import type { FloatingSpriteWindowImpl } from '../window/floating-sprite-window';
import { type QuickTaskDeps, QuickTasks } from './quick-tasks';

type FloatingSpriteRpcDeps = QuickTaskDeps & {
  floatingSprite: FloatingSpriteWindowImpl;
  heartbeatService: Pick<HeartbeatService, 'persistCornerPreference'>;
  windowManager: Pick<WindowManager, 'focusFirstWindow'>;
  backendFetch: BackendFetch;
  backend: { proxyUrl: string };
};

const id = z.string().min(1);
const rectangle = z.object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() });
const panelParams = z.object({ open: z.boolean() });
/**
 * Trimming comes before the length check, so a prompt of spaces alone is refused, and the handler
 * receives the trimmed text. A failed parse throws inside an async handler and so rejects the call
 * before anything has been changed.
 */
const taskParams = z.object({
  prompt: z.string().trim().min(1, 'prompt is required'),
  attachScreenshot: z.boolean(),
});
const integrationParams = z.object({ slug: id });
const appParams = z.object({ bundleId: id.optional() });
const sessionParams = z.object({ sessionId: id });
/**
 * The cap bounds how many rectangles one report can hand to the sprite; a longer list is refused
 * as a whole, not cut.
 */
const rectsParams = z.object({ rects: z.array(rectangle).max(MAX_INTERACTIVE_RECTS) });
const releaseParams = z.object({ cursorScreenX: z.number(), velocityXPxPerSec: z.number() });

export function createFloatingSpriteRpcs(deps: FloatingSpriteRpcDeps): Handlers<FloatingSpriteRpc> {
  const { host, floatingSprite: sprite, heartbeatService, windowManager, backendFetch } = deps;
  const quickTasks = new QuickTasks(deps);
  const requester = new SuggestionRequester(deps.backend.proxyUrl, host.windowReader);

  /** The sprite has already moved, and stays there even if this fails. */
  function persistCorner({ bundleId, corner }: CornerChoice, gesture: 'drag' | 'toggle'): void {
    // Not awaited, so the answer to the gesture does not wait for the save, and a failure shows up
    // only in the log.
    heartbeatService
      .persistCornerPreference(bundleId, corner)
      .catch((error: unknown) => followLog.warn(`persist corner preference (${gesture}) failed`, error));
  }

  const handlers: Handlers<FloatingSpriteRpc> = {
    'heartbeat.floatingSpriteClicked': async () => {
      windowManager.focusFirstWindow();
      host.app.focus();
      return ok();
    },
    'heartbeat.getFloatingSpriteVisibility': async () => ok(sprite.getState().visible),
    'heartbeat.getFloatingSpritePanelState': async () => ok(sprite.getState()),
    'heartbeat.setFloatingSpritePanelOpen': async (params) => {
      sprite.setPanelOpen(panelParams.parse(params).open);
      return ok();
    },
    'heartbeat.suggestFloatingSpriteTasks': async () => {
      // Gathered anew for each request, since the window in front, the workspace and the screen
      // setting can all change between two calls. The snapshot and the workspace may both be
      // undefined.
      const scene = {
        snapshot: sprite.getLatestFocusedAppSnapshot(),
        workspaceId: quickTasks.workspaceId,
        useScreenContext: quickTasks.mayUseScreen,
      };
      return ok(await suggestFromActiveWindow({ host, backendFetch, requester }, scene));
    },
    'heartbeat.startFloatingSpriteTask': async (params) =>
      ok(await quickTasks.start(taskParams.parse(params), sprite.getLatestFocusedAppSnapshot())),
    'heartbeat.connectFloatingSpriteIntegration': async (params) =>
      ok(quickTasks.openIntegration(integrationParams.parse(params).slug)),
    'heartbeat.listSessionsForApp': async (params) => {
      // The call may come without parameters. An explicit `bundleId` wins; otherwise the latest
      // snapshot supplies it, and with neither the list is empty.
      const { bundleId = sprite.getLatestFocusedAppSnapshot()?.bundleId } = appParams.parse(params ?? {});
      return ok({ sessions: await quickTasks.listAppSessions(bundleId) });
    },
    'heartbeat.openSessionFromFloatingPanel': async (params) =>
      ok(quickTasks.openSession(sessionParams.parse(params).sessionId)),
    'heartbeat.reportInteractiveRects': async (params) => {
      sprite.setInteractiveRects(rectsParams.parse(params).rects);
      return ok();
    },
    'heartbeat.reportSidebarSpriteRect': async (params) => {
      sprite.sidebarSpriteRect = rectangle.parse(params);
      return ok();
    },
    'heartbeat.clearSidebarSpriteRect': async () => {
      sprite.sidebarSpriteRect = null;
      return ok();
    },
    'heartbeat.startFloatingSpriteDrag': async () => ok(sprite.startDrag()),
    'heartbeat.endFloatingSpriteDrag': async (params) => {
      // A drag may end without a corner choice. Nothing is saved then, but the empty result still
      // goes back to the caller.
      const drop = sprite.endDrag(releaseParams.parse(params));
      if (drop) persistCorner(drop, 'drag');
      return ok(drop);
    },
    'heartbeat.commitFloatingSpriteFlick': async () => {
      sprite.commitFlick();
      return ok();
    },
    'heartbeat.toggleFloatingSpriteCornerPreference': async () => {
      const bundleId = sprite.getLatestFocusedAppSnapshot()?.bundleId;
      // Preferences are kept per application, so without a snapshot there is nothing to toggle and
      // the answer is null.
      if (bundleId === undefined) return ok(null);
      // Any preference other than `bottom-right` leads to `bottom-right`, so two toggles in a row
      // end there when that was the start.
      const corner = sprite.getCornerPreference(bundleId) === 'bottom-right' ? 'bottom-left' : 'bottom-right';
      sprite.setCornerPreference(bundleId, corner);
      persistCorner({ bundleId, corner }, 'toggle');
      return ok({ bundleId, corner });
    },
  };
  // These two are the handlers that reach the session manager, to create or list sessions. Opening
  // a session only builds a route, so it is not in the list. A new handler that uses sessions
  // belongs here too.
  return requireReadiness(
    handlers,
    ['sessionRuntime'],
    ['heartbeat.startFloatingSpriteTask', 'heartbeat.listSessionsForApp'],
  );
}
