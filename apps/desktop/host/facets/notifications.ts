export interface NotificationOptions {
  title: string;
  body: string;
  onClick?(): void;
}

export interface NotificationsFacet {
  isSupported(): boolean;
  /** Shows it without a sound, and keeps it alive until it is clicked, closed or fails. */
  show(options: NotificationOptions): void;
}

export interface BadgeFacet {
  /** Linux: the launcher's count. */
  setCount(count: number): void;
  /** Windows: the taskbar overlay of a window, from a data URL; null removes it. */
  setOverlayIcon(windowId: number, dataUrl: string | null, description: string): void;
}

export interface DockFacet {
  setIcon(icon: { path: string } | { dataUrl: string }): void;
  setBadgeText(text: string): void;
}
