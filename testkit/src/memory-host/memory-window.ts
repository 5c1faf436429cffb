import type { EventKey, EventPayload } from '@ostral/contract/channel-signatures';
import type { Rectangle } from '@ostral/contract/rectangle';
import { Emitter, proceedsUnlessPrevented } from '@ostral/host/emitter';
import type { FloatingWindow } from '@ostral/host/facets/floating-windows';
import type { EditCommand, OverlayOptions, WindowEvents, WindowOptions } from '@ostral/host/facets/windows';

/** A window that only records. Tests read its fields and raise its events with `emit`. */
export class MemoryWindow extends Emitter<WindowEvents> implements FloatingWindow {
  readonly sent: { key: EventKey; payload: unknown[] }[] = [];
  readonly editCommands: EditCommand[] = [];
  live = true;
  destroyed = false;
  visible = false;
  focused = false;
  state: 'normal' | 'minimized' | 'maximized' = 'normal';
  bounds: Rectangle;
  zoomFactor = 1;
  opacity = 1;
  clickThrough = false;
  level = 'floating';
  devToolsOpen = false;
  trafficLightsVisible = true;
  reloads = 0;
  #controlKeys: { keys: readonly string[]; listener(key: string): void } | undefined;

  constructor(
    readonly id: number,
    readonly options: WindowOptions | OverlayOptions,
  ) {
    super();
    this.bounds =
      'bounds' in options
        ? options.bounds
        : { x: options.x ?? 0, y: options.y ?? 0, width: options.width, height: options.height };
  }

  /** The payloads pushed on one channel so far. */
  received<Key extends EventKey>(key: Key): EventPayload<Key>[0][] {
    return this.sent
      .filter((event) => event.key === key)
      .map((event) => event.payload[0] as EventPayload<Key>[0]);
  }

  pressControlKey(key: string): void {
    if (this.#controlKeys?.keys.includes(key)) this.#controlKeys.listener(key);
  }

  blur(): void {
    if (!this.focused) return;
    this.focused = false;
    this.emit('blur');
  }

  send<Key extends EventKey>(key: Key, ...payload: EventPayload<Key>): void {
    if (this.isLive()) this.sent.push({ key, payload: structuredClone(payload) });
  }

  focus(): void {
    if (this.focused || this.destroyed) return;
    this.focused = true;
    this.emit('focus');
  }

  show(): void {
    this.visible = true;
    this.focus();
  }

  close(): void {
    if (!this.destroyed && proceedsUnlessPrevented((event) => this.emit('closeRequested', event)))
      this.destroy();
  }

  destroy(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    this.emit('closed');
  }

  captureControlKeys(keys: readonly string[], listener: (key: string) => void): void {
    this.#controlKeys = { keys, listener };
  }

  isDestroyed = () => this.destroyed;
  isLive = () => this.live && !this.destroyed;
  isFocused = () => this.focused && !this.destroyed;
  isVisible = () => this.visible;
  isMinimized = () => this.state === 'minimized';
  isMaximized = () => this.state === 'maximized';
  getBounds = () => ({ ...this.bounds });
  getOpacity = () => this.opacity;
  reload = () => this.#set({ reloads: this.reloads + 1 });
  showInactive = () => this.#set({ visible: true });
  hide = () => this.#set({ visible: false });
  minimize = () => this.#set({ state: 'minimized' });
  maximize = () => this.#set({ state: 'maximized' });
  restore = () => this.#set({ state: 'normal' });
  setBounds = (bounds: Rectangle) => this.#set({ bounds });
  setZoomFactor = (zoomFactor: number) => this.#set({ zoomFactor });
  setOpacity = (opacity: number) => this.#set({ opacity });
  setClickThrough = (clickThrough: boolean) => this.#set({ clickThrough });
  setLevel = (level: string) => this.#set({ level });
  setTrafficLightsVisible = (trafficLightsVisible: boolean) => this.#set({ trafficLightsVisible });
  toggleDevTools = () => this.#set({ devToolsOpen: !this.devToolsOpen });
  runEditCommand = (command: EditCommand) => void this.editCommands.push(command);

  #set(change: Partial<MemoryWindow>): void {
    if (!this.destroyed) Object.assign(this, change);
  }
}
