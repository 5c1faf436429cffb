import type { SpriteCorner } from '@ostral/core/heartbeat/heartbeat-settings';
import type { SessionRuntimeProjection } from '@ostral/core/sessions/session-runtime-projection';
import type { Rectangle } from './rectangle';

export const SPRITE_SIZE = 56;
/** Between the sprite and its panel, and between either and the window that they follow. */
export const SPRITE_GAP = 12;
export const MAX_INTERACTIVE_RECTS = 24;

/** A sidebar hangs below the sprite, beside the followed window; a popup rises above it, inside. */
export type PanelVariant = 'sidebar-right' | 'sidebar-left' | 'popup' | 'popup-left';
export type PanelRectangle = Rectangle & { variant: PanelVariant };

export interface FloatingSpriteConfig {
  spriteId?: string;
  hasUnread: boolean;
}

/** Both rectangles are relative to the floating window. */
export interface FloatingSpriteLayout {
  spriteRect: Rectangle;
  panelRect: PanelRectangle;
  panelOpen: boolean;
}

export interface QuickPanelState {
  open: boolean;
  visible: boolean;
  layout: FloatingSpriteLayout | null;
  config: FloatingSpriteConfig;
}

export interface SpriteDragStart {
  /** The floating window, grown over the followed one for as long as the drag lasts. */
  windowBounds: Rectangle;
  bundleId: string;
  spriteY: number;
}

export interface CornerChoice {
  bundleId: string;
  corner: SpriteCorner;
}

export interface SpriteDrop extends CornerChoice {
  targetSpriteLocalX: number;
}

export interface SpriteRelease {
  cursorScreenX: number;
  velocityXPxPerSec: number;
}

export type FloatingSpriteSuggestion = {
  id: string;
  title: string;
  detail: string;
  /** "screen" for the model's cards, "metadata" for the one that the application adds itself. */
  source: 'screen' | 'metadata';
} & (
  | { kind: 'task'; prompt: string; includesScreenshot: true; integrationSlug?: string }
  | { kind: 'integration'; integrationSlug: string; integrationName: string }
);

export type SuggestionPath =
  'static-no-snapshot' | 'static-metadata' | 'static-screen' | 'llm-metadata' | 'llm-screen';

export type ScreenPermissionStatus =
  'granted' | 'denied' | 'restricted' | 'not-determined' | 'unknown' | 'unsupported';

export interface FloatingSpriteSuggestionsResult {
  /** "fallback" when the model could not even be asked. */
  mode: 'fallback' | 'content';
  screenPermissionStatus: ScreenPermissionStatus;
  captureUsed: boolean;
  activeApp: { bundleId: string; ownerName: string; title: string; url?: string } | null;
  connectedIntegrations: string[];
  /** Empty unless the model answered. */
  suggestions: FloatingSpriteSuggestion[];
  debug: { path: SuggestionPath; llmLatencyMs?: number; llmError?: string };
}

/** An expected failure is an answer too, with a sentence that the panel shows as it is. */
export type QuickTaskResult = { success: true; sessionId?: string } | { success: false; error: string };

export interface AppSessionSummary {
  id: string;
  name: string | null;
  preview: string | null;
  /** 0 without a message. */
  lastMessageAt: number;
  hasUnread: boolean;
  isWaitingForUser: boolean;
  runtime: SessionRuntimeProjection;
}
