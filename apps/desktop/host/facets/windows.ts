import type { EventKey, EventPayload } from '@ostral/contract/channel-signatures';
import type { Rectangle } from '@ostral/contract/rectangle';
import type { CancellableEvent, Subscribable } from '../emitter';

/** One of the application's own pages, by the name of its HTML entry. */
export interface PageLocation {
  name: 'index' | 'intro' | 'floating-sprite';
  query?: Record<string, string>;
}

export interface WindowOptions {
  page: PageLocation;
  width: number;
  height: number;
  /** The system places a window that has no position. */
  x?: number;
  y?: number;
  minWidth?: number;
  minHeight?: number;
  iconPath?: string;
  /** macOS: hides the title bar and puts the window buttons here. */
  trafficLightPosition?: { x: number; y: number };
  /** Windows: what shows through the frame. */
  backgroundMaterial?: 'mica' | 'acrylic';
}

export interface OverlayOptions {
  page: PageLocation;
  bounds: Rectangle;
}

export type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll';

export interface WindowEvents {
  /** Raised once, when the first page can be shown. */
  readyToShow: [];
  /** Raised after every load, also after a reload. */
  loaded: [];
  loadFailed: [failure: { code: number; description: string }];
  focus: [];
  blur: [];
  /** The user or `close` asked for it. Not raised by `destroy`. */
  closeRequested: [event: CancellableEvent];
  closed: [];
  crashed: [details: { reason: string; exitCode: number }];
  unresponsive: [];
  responsive: [];
  /** The page tried to open a window or to navigate away. The host has refused; the URL is unchecked. */
  linkRefused: [url: string];
}

/** A window with its page. Once it is destroyed, every command does nothing. */
export interface HostWindow extends Subscribable<WindowEvents> {
  /** The page id. */
  readonly id: number;
  isDestroyed(): boolean;
  /** Whether there is a page that can receive events. */
  isLive(): boolean;
  /** Pushes an event to the page; dropped unless the page is live. */
  send<Key extends EventKey>(key: Key, ...payload: EventPayload<Key>): void;
  /** Loads the window's page again. */
  reload(): void;
  show(): void;
  showInactive(): void;
  focus(): void;
  isFocused(): boolean;
  minimize(): void;
  isMinimized(): boolean;
  maximize(): void;
  isMaximized(): boolean;
  /** Leaves the minimised or maximised state. */
  restore(): void;
  getBounds(): Rectangle;
  setBounds(bounds: Rectangle): void;
  setZoomFactor(factor: number): void;
  /**
   * Takes these keys (as in `KeyboardEvent.key`) from the page while Control is held without Meta or Alt. On macOS it is
   * Command, and the page comes first, as it does before a menu.
   */
  captureControlKeys(keys: readonly string[], listener: (key: string) => void): void;
  runEditCommand(command: EditCommand): void;
  toggleDevTools(): void;
  /** Absent where the window buttons are not part of the page's area. */
  setTrafficLightsVisible?(visible: boolean): void;
  close(): void;
  destroy(): void;
}

export interface WindowsFacet {
  /** The window stays hidden until `show`, except under a host that has no hidden windows. */
  create(options: WindowOptions): HostWindow;
  /** A fixed, always-on-top window without a frame; a plain window unless `supportsTransparency`. */
  createOverlay(options: OverlayOptions): HostWindow;
  readonly supportsTransparency: boolean;
  /** Every window of the application that is not destroyed, in order of creation. */
  getAll(): HostWindow[];
  get(id: number): HostWindow | undefined;
  getFocused(): HostWindow | undefined;
}
