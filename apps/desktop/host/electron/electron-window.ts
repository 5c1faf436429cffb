/*
 * Wraps one BrowserWindow that shows one page, and turns Electron's events into the host's own.
 * Commands and queries go through the native getter, which is undefined once the window is
 * destroyed, so late commands do nothing and queries give a fallback. The constructor connects the
 * events and the navigation guard before it starts the first load, so nothing of that load is
 * missed. Links that lead away from the page are refused and reported to listeners.
 */
import type { EventKey, EventPayload } from '@ostral/contract/channel-signatures';
import { IPC_CHANNELS } from '@ostral/contract/channels';
import type { Rectangle } from '@ostral/contract/rectangle';
import { BrowserWindow, type BrowserWindowConstructorOptions } from 'electron';
import { Emitter } from '../emitter';
import type { FloatingWindow } from '../facets/floating-windows';
import type { EditCommand, PageLocation, WindowEvents } from '../facets/windows';
import { isSamePage, pageUrl } from '../page-server';
import { PAGE_ORIGIN } from './page-transport';

/** A load that another one replaced is no failure. */
const LOAD_ABORTED = -3;

export class ElectronWindow extends Emitter<WindowEvents> implements FloatingWindow {
  readonly id: number;
  readonly #window: BrowserWindow;
  readonly #url: string;
  #lastBounds: Rectangle;

  constructor(
    page: PageLocation,
    private readonly options: BrowserWindowConstructorOptions,
  ) {
    super();
    // The options are spread last and can override both defaults. A window that starts hidden can
    // be shown at readyToShow, without a flash of empty background.
    this.#window = new BrowserWindow({ show: false, title: '', ...options });
    // Copied now, so that the id can still be read after the window and its web contents are gone.
    this.id = this.#window.webContents.id;
    // Fixed for the life of the window: reload returns to it, and the navigation guard compares
    // with it.
    this.#url = pageUrl(PAGE_ORIGIN, page);
    this.#lastBounds = this.#window.getBounds();
    this.#forwardEvents();
    this.#guardNavigation();
    this.reload();
  }

  /** Electron's own window, for as long as it may be used. */
  get native(): BrowserWindow | undefined {
    return this.#window.isDestroyed() ? undefined : this.#window;
  }

  /**
   * As arrow fields, these functions keep their `this` when they are passed on alone.
   */
  isDestroyed = () => !this.native;
  /**
   * A window can outlive its page: after a crash of the renderer it is not destroyed, yet not live
   * either. Comparing with false also covers a destroyed window, which yields undefined.
   */
  isLive = () => this.native?.webContents.isDestroyed() === false && !this.native.webContents.isCrashed();
  isFocused = () => this.native?.isFocused() ?? false;
  isVisible = () => this.native?.isVisible() ?? false;
  isMinimized = () => this.native?.isMinimized() ?? false;
  isMaximized = () => this.native?.isMaximized() ?? false;
  getOpacity = () => this.native?.getOpacity() ?? 0;
  // A failed load is reported by its event.
  reload = () => void this.native?.loadURL(this.#url).catch(() => {});
  show = () => this.native?.show();
  showInactive = () => this.native?.showInactive();
  hide = () => this.native?.hide();
  focus = () => this.native?.focus();
  minimize = () => this.native?.minimize();
  maximize = () => this.native?.maximize();
  /**
   * A minimized window just comes back, maximized if it was so before. One that is not minimized
   * returns from maximized to its normal size.
   */
  restore = () => (this.isMinimized() ? this.native?.restore() : this.native?.unmaximize());
  setBounds = (bounds: Rectangle) => this.native?.setBounds(bounds, false);
  setOpacity = (opacity: number) => this.native?.setOpacity(opacity);
  /**
   * With forward the page still receives mouse moves while clicks go to what lies below, so it can
   * react to the pointer.
   */
  setClickThrough = (clickThrough: boolean) =>
    this.native?.setIgnoreMouseEvents(clickThrough, { forward: true });
  setLevel: FloatingWindow['setLevel'] = (level) => this.native?.setAlwaysOnTop(true, level);
  setZoomFactor = (factor: number) => this.native?.webContents.setZoomFactor(factor);
  /**
   * A command is the name of a webContents method, so EditCommand may hold only names that exist
   * there and need no argument.
   */
  runEditCommand = (command: EditCommand) => this.native?.webContents[command]();
  toggleDevTools = () => this.native?.webContents.toggleDevTools();
  /**
   * This raises closeRequested, whose listener may refuse. The destroy below skips that question
   * and leads straight to closed.
   */
  close = () => this.native?.close();
  destroy = () => this.native?.destroy();

  /**
   * Once the window is destroyed, this gives what the last call before that read, or the bounds at
   * creation if there was none.
   */
  getBounds(): Rectangle {
    this.#lastBounds = this.native?.getBounds() ?? this.#lastBounds;
    return this.#lastBounds;
  }

  send<Key extends EventKey>(key: Key, ...payload: EventPayload<Key>): void {
    // A message to a page that is not live is dropped. The payload travels as one array, and the
    // preload script unpacks it in that form.
    if (this.isLive()) this.#window.webContents.send(IPC_CHANNELS[key], payload);
  }

  setTrafficLightsVisible(visible: boolean): void {
    if (process.platform !== 'darwin') return;
    this.native?.setWindowButtonVisibility(visible);
    // Showing them again forgets their place.
    if (visible) this.native?.setWindowButtonPosition(this.options.trafficLightPosition ?? null);
  }

  captureControlKeys(keys: readonly string[], listener: (key: string) => void): void {
    this.native?.webContents.on('before-input-event', (event, { type, control, meta, alt, key }) => {
      // Shift is not looked at, so with Tab among the keys, Control+Shift+Tab is captured as well.
      if (type !== 'keyDown' || !control || meta || alt || !keys.includes(key)) return;
      // Keeps the key from the page and from menu shortcuts.
      event.preventDefault();
      listener(key);
    });
  }

  #forwardEvents(): void {
    // The close event itself is passed to closeRequested, so a listener can call preventDefault on
    // it and keep the window open.
    this.#window
      .once('ready-to-show', () => this.emit('readyToShow'))
      .on('focus', () => this.emit('focus'))
      .on('blur', () => this.emit('blur'))
      .on('close', (event) => this.emit('closeRequested', event))
      .on('closed', () => this.emit('closed'))
      .on('unresponsive', () => this.emit('unresponsive'))
      .on('responsive', () => this.emit('responsive'));
    this.#window.webContents
      .on('did-finish-load', () => this.emit('loaded'))
      .on('render-process-gone', (_event, { reason, exitCode }) => this.emit('crashed', { reason, exitCode }))
      .on('did-fail-load', (_event, code, description, _url, isMainFrame) => {
        // An embedded frame may fail while the page itself stands, so the main frame alone counts.
        if (isMainFrame && code !== LOAD_ABORTED) this.emit('loadFailed', { code, description });
      });
  }

  #guardNavigation(): void {
    const { webContents } = this.#window;
    webContents.setWindowOpenHandler(({ url }) => {
      this.emit('linkRefused', url);
      return { action: 'deny' };
    });
    webContents.on('will-navigate', (event) => {
      // Loads started by loadURL do not raise this event, so reload is not affected by the guard.
      if (isSamePage(event.url, this.#url)) return;
      event.preventDefault();
      this.emit('linkRefused', event.url);
    });
  }
}
