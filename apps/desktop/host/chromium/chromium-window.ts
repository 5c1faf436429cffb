/*
 * Presents one browser window as a HostWindow that can be used synchronously while the real window
 * is still opening. Commands queue on the #opened promise, whereas bounds, state and focus are
 * cached here so that the getters answer at once. The page reports through its PageLink to
 * #receive, which answers channel requests and passes on focus, links and keys; messages from the
 * host go back through post. Each way of closing ends in #markClosed, after which commands and
 * messages are dropped.
 */
import type { HostMessage, PageMessage } from '@ostral/contract/bridge/chromium-link';
import type { EventKey, EventPayload } from '@ostral/contract/channel-signatures';
import { IPC_CHANNELS } from '@ostral/contract/channels';
import type { Rectangle } from '@ostral/contract/rectangle';
import type { ChannelHub } from '../channel-hub';
import { Emitter, proceedsUnlessPrevented } from '../emitter';
import type { EditCommand, HostWindow, WindowEvents, WindowOptions } from '../facets/windows';
import type { HostOptions } from '../host-options';
import { pageUrl } from '../page-server';
import type { AppWindow } from './app-window';
import { type Browser, PAGE_ORIGIN } from './browser';
import { guardPage } from './page-guard';
import { type BridgeScripts, PageLink } from './page-link';
import type { WindowState } from './protocol';

/** The browser reports no moves, so the bounds are read this often, and whenever the page reports a change. */
const BOUNDS_POLL_MS = 1000;

export interface ChromiumWindowDeps extends Pick<HostOptions, 'reportFailure'> {
  browser: Browser;
  scripts: BridgeScripts;
  channels: ChannelHub;
  onDarkMode(dark: boolean): void;
  onNotificationEnded(id: number, clicked: boolean): void;
}

/** A `HostWindow` at once, although the browser opens it a moment later: commands wait for that. */
export class ChromiumWindow extends Emitter<WindowEvents> implements HostWindow {
  /**
   * Never rejects: the constructor turns a failed opening into undefined, which #command and
   * destroy check for.
   */
  readonly #opened: Promise<AppWindow | undefined>;
  /**
   * Without unref this timer alone would keep the process running.
   */
  readonly #boundsPoll = setInterval(() => this.#readBounds(), BOUNDS_POLL_MS).unref();
  #link: PageLink | undefined;
  #bounds: Rectangle;
  #state: WindowState = 'normal';
  /**
   * Counts the placements and state changes asked for by the host, so that #readBounds can tell
   * when a reading has been overtaken.
   */
  #placements = 0;
  #focused = false;
  #ready = false;
  #destroyed = false;
  /**
   * Kept so that #onLoaded can send the keys again, also when they were set before the page link
   * existed.
   */
  #controlKeys: { keys: readonly string[]; listener(key: string): void } | undefined;

  constructor(
    readonly id: number,
    options: WindowOptions,
    private readonly deps: ChromiumWindowDeps,
  ) {
    super();
    this.#bounds = { x: options.x ?? 0, y: options.y ?? 0, width: options.width, height: options.height };
    // A failed opening ends like a closed window, with a 'closed' event. The error is reported
    // only if the window was still wanted.
    this.#opened = this.#open(options).catch((error) => {
      if (!this.#destroyed) deps.reportFailure('Could not open a window:', error);
      this.#markClosed();
      return undefined;
    });
  }

  isDestroyed = () => this.#destroyed;
  isLive = () => !this.#destroyed && (this.#link?.isLive() ?? false);
  isFocused = () => this.#focused;
  isMinimized = () => this.#state === 'minimized';
  isMaximized = () => this.#state === 'maximized';
  /**
   * A copy, so that a caller who changes the result does not change the cached bounds.
   */
  getBounds = () => ({ ...this.#bounds });
  minimize = () => this.#setState('minimized');
  maximize = () => this.#setState('maximized');
  restore = () => this.#setState('normal');
  show = () => this.focus();
  focus = () => this.#command(({ session }) => session.post('Page.bringToFront'));
  reload = () => this.#command(({ session }) => session.post('Page.reload'));

  /** The browser has no hidden windows: this one has been showing since it opened. */
  showInactive(): void {}

  send<Key extends EventKey>(key: Key, ...payload: EventPayload<Key>): void {
    this.post({ type: 'event', channel: IPC_CHANNELS[key], payload });
  }

  post(message: HostMessage): void {
    // Messages are not queued as commands are: one posted before #open has made the link is
    // dropped.
    if (!this.#destroyed) this.#link?.send(message);
  }

  setBounds(bounds: Rectangle): void {
    // Restoring queues its command first, and callbacks on #opened run in the order they were
    // added. A maximized window is therefore back to normal before it receives its bounds.
    if (this.#state !== 'normal') this.restore();
    this.#bounds = { ...bounds };
    this.#placements++;
    this.#command((window) => window.setBounds(bounds));
  }

  /** The protocol has no page zoom. Scaling the view lays the page out in the same smaller or larger area. */
  setZoomFactor(scale: number): void {
    this.#command(({ session }) => {
      if (scale === 1) return session.post('Emulation.clearDeviceMetricsOverride');
      // Zero leaves the width, height and pixel ratio as they are, so that only the scale takes
      // effect.
      session.post('Emulation.setDeviceMetricsOverride', {
        width: 0,
        height: 0,
        deviceScaleFactor: 0,
        mobile: false,
        scale,
      });
    });
  }

  captureControlKeys(keys: readonly string[], listener: (key: string) => void): void {
    this.#controlKeys = { keys, listener };
    this.post({ type: 'control-keys', keys });
  }

  runEditCommand(command: EditCommand): void {
    this.#command(({ session }) =>
      session.post('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] }),
    );
  }

  toggleDevTools(): void {
    this.#command((window) => {
      window
        .toggleDevTools()
        .catch((error) => this.deps.reportFailure('Could not toggle the developer tools:', error));
    });
  }

  close(): void {
    // Listeners to 'closeRequested' can keep the window open here. destroy does not ask them.
    if (!this.#destroyed && proceedsUnlessPrevented((event) => this.emit('closeRequested', event)))
      this.destroy();
  }

  destroy(): void {
    // A window destroyed while it is still opening is closed as soon as it arrives. This cannot go
    // through #command, which skips destroyed windows.
    void this.#opened.then((window) => window?.close());
    this.#markClosed();
  }

  async #open({ page, x, y, width, height }: WindowOptions): Promise<AppWindow> {
    const window = await this.deps.browser.openWindow(pageUrl(PAGE_ORIGIN, page));
    // The handler that destroy has put on #opened closes this window, so it needs neither
    // listeners nor a link.
    if (this.#destroyed) return window;
    // Bounds or a state set during the opening are newer than the options. Without such a change
    // the options go in as given, since #bounds holds 0 where x or y was left out.
    window.setBounds(this.#placements > 0 ? this.#bounds : { x, y, width, height });
    window.on('closed', () => this.#markClosed());
    window.on('crashed', (details) => this.emit('crashed', details));
    window.on('loadFailed', (failure) => this.emit('loadFailed', failure));
    guardPage(window, {
      onLoaded: () => this.#onLoaded(),
      onCloseAttempt: () => this.close(),
      onLinkRefused: (url) => this.#refuseLink(url),
    });
    this.#link = new PageLink(window, (message, reply) => void this.#receive(message, reply));
    // The bridge must be installed before the navigation below, or the page could start without
    // it.
    await Promise.all([window.session.send('Page.enable'), this.#link.install(this.deps.scripts)]);
    window.session.post('Page.navigate', { url: window.pageUrl });
    return window;
  }

  #onLoaded(): void {
    if (this.#destroyed) return;
    // A newly loaded document knows nothing of keys sent to the one before it, so they go out on
    // each load.
    if (this.#controlKeys) this.post({ type: 'control-keys', keys: this.#controlKeys.keys });
    this.emit('loaded');
    // A reload emits 'loaded' again, but 'readyToShow' comes only once.
    if (this.#ready) return;
    this.#ready = true;
    this.emit('readyToShow');
  }

  async #receive(message: PageMessage, reply: (message: HostMessage) => void): Promise<void> {
    if (this.#destroyed) return;
    const sender = { id: this.id };
    switch (message.type) {
      case 'request': {
        const answer = await this.deps.channels.answer(sender, message.channel, message.args);
        // Sending can throw although the answer itself was found. The page then receives an error
        // under the same id instead of waiting for a reply that never comes.
        try {
          return reply({ type: 'answer', id: message.id, answer });
        } catch (error) {
          return reply({
            type: 'answer',
            id: message.id,
            answer: { error: `The answer could not be sent: ${error}` },
          });
        }
      }
      case 'message':
        return this.deps.channels.deliver(sender, message.channel, message.args);
      case 'state':
        this.deps.onDarkMode(message.dark);
        this.#readBounds();
        return this.#setFocused(message.focused);
      case 'link':
        return this.#refuseLink(message.url);
      case 'control-key':
        return this.#controlKeys?.listener(message.key);
      case 'notification':
        return this.deps.onNotificationEnded(message.id, message.clicked);
    }
  }

  #refuseLink(url: string): void {
    // A relative link resolves to the pages' own origin, which means nothing to anyone else.
    if (!url.startsWith(`${PAGE_ORIGIN}/`)) this.emit('linkRefused', url);
  }

  #setFocused(focused: boolean): void {
    if (focused === this.#focused) return;
    this.#focused = focused;
    this.emit(focused ? 'focus' : 'blur');
  }

  #setState(state: WindowState): void {
    // The browser changes between the other states only by way of the normal one.
    const states: WindowState[] =
      state === 'normal' || this.#state === 'normal' ? [state] : ['normal', state];
    // The cache changes before the browser does, so getters and a following #setState see the new
    // state at once. Raising the count keeps a reading already under way from putting the old
    // state back.
    this.#state = state;
    this.#placements++;
    // From maximized to minimized this sends 'normal' and then 'minimized'; from normal to
    // maximized it sends only 'maximized'.
    for (const next of states) this.#command((window) => window.setState(next));
  }

  #readBounds(): void {
    const placements = this.#placements;
    this.#command(async (window) => {
      const bounds = await window.readBounds().catch(() => undefined);
      // If a reading starts at count 3 and setBounds raises it to 4 meanwhile, the result
      // describes the old placement and is thrown away. A failed reading leaves the cache alone
      // too.
      if (!bounds || placements !== this.#placements) return;
      this.#state = bounds.windowState;
      // The last bounds from before minimizing stay in the cache, so getBounds keeps returning
      // those.
      if (bounds.windowState === 'minimized') return;
      this.#bounds = { x: bounds.left, y: bounds.top, width: bounds.width, height: bounds.height };
    });
  }

  #command(run: (window: AppWindow) => void): void {
    // The check for a destroyed window happens when the command runs, not when it is queued, so
    // commands still waiting at that time are dropped.
    void this.#opened.then((window) => window && !this.#destroyed && run(window));
  }

  #markClosed(): void {
    // destroy marks the window closed before the browser reports the same, so this guard keeps
    // 'closed' to a single event.
    if (this.#destroyed) return;
    this.#destroyed = true;
    this.#focused = false;
    clearInterval(this.#boundsPoll);
    this.emit('closed');
  }
}
