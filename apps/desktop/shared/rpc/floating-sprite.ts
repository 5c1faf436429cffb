import type {
  AppSessionSummary,
  CornerChoice,
  FloatingSpriteSuggestionsResult,
  QuickPanelState,
  QuickTaskResult,
  SpriteDragStart,
  SpriteDrop,
  SpriteRelease,
} from '../floating-sprite';
import type { Rectangle } from '../rectangle';

export interface QuickTask {
  prompt: string;
  /** Honoured only while the user lets the companion see the screen. */
  attachScreenshot: boolean;
}

/** These methods exist only when the tasks gate was on at start-up. */
export interface FloatingSpriteRpc {
  'heartbeat.floatingSpriteClicked': { params: void; result: void };
  'heartbeat.getFloatingSpriteVisibility': { params: void; result: boolean };
  'heartbeat.getFloatingSpritePanelState': { params: void; result: QuickPanelState };
  'heartbeat.setFloatingSpritePanelOpen': { params: { open: boolean }; result: void };
  'heartbeat.suggestFloatingSpriteTasks': { params: void; result: FloatingSpriteSuggestionsResult };
  'heartbeat.startFloatingSpriteTask': { params: QuickTask; result: QuickTaskResult };
  'heartbeat.connectFloatingSpriteIntegration': { params: { slug: string }; result: QuickTaskResult };
  /** By default, for the application in front. */
  'heartbeat.listSessionsForApp': {
    params: { bundleId?: string };
    result: { sessions: AppSessionSummary[] };
  };
  'heartbeat.openSessionFromFloatingPanel': { params: { sessionId: string }; result: QuickTaskResult };
  /** Where the open panel takes clicks. Everywhere else they reach the application below. */
  'heartbeat.reportInteractiveRects': { params: { rects: Rectangle[] }; result: void };
  'heartbeat.reportSidebarSpriteRect': { params: Rectangle; result: void };
  'heartbeat.clearSidebarSpriteRect': { params: void; result: void };
  /** Null where the sprite cannot be dragged, as beside a window. */
  'heartbeat.startFloatingSpriteDrag': { params: void; result: SpriteDragStart | null };
  'heartbeat.endFloatingSpriteDrag': { params: SpriteRelease; result: SpriteDrop | null };
  'heartbeat.commitFloatingSpriteFlick': { params: void; result: void };
  'heartbeat.toggleFloatingSpriteCornerPreference': { params: void; result: CornerChoice | null };
}
