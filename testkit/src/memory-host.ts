/*
 * Puts together a `Host` that lives in memory, so that main-process code can run and be observed
 * without a desktop. The facets read and write one shared `state` object, which is handed out with
 * the emitters for a test to inspect or change. Events reach the code under test through those
 * emitters, and page calls enter through `bridgeFor`, which passes them to the same channel hub
 * that the host exposes.
 */
import { join } from 'node:path';
import { createPageBridge, type PageBridge } from '@ostral/contract/bridge/page-bridge';
import { ChannelHub } from '@ostral/host/channel-hub';
import { displayMatching } from '@ostral/host/display-matching';
import { Emitter, proceedsUnlessPrevented } from '@ostral/host/emitter';
import type { AppEvents, AppFacet } from '@ostral/host/facets/app';
import type { Display } from '@ostral/host/facets/displays';
import type { ThumbnailHandler } from '@ostral/host/facets/shell';
import type { OverlayOptions, WindowOptions } from '@ostral/host/facets/windows';
import type { Host } from '@ostral/host/host';
import { WindowList } from '@ostral/host/window-list';
import { MemoryWindow } from './memory-host/memory-window';
import { ScriptedDesktop } from './scripted-desktop';

const REPOSITORY = join(import.meta.dirname, '../..');

/**
 * The work area leaves out 25 at the top and 70 at the bottom (1080 - 25 - 985), so code that
 * confuses it with the bounds gets different numbers.
 */
const DISPLAY: Display = {
  id: 1,
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea: { x: 0, y: 25, width: 1920, height: 985 },
};

/**
 * A host without a screen, for the main process's tests. It has the required facets only: a test adds the
 * optional ones it needs with `{ ...host, dock }`.
 */
export function createMemoryHost(appOverrides: Partial<AppFacet> = {}) {
  const desktop = new ScriptedDesktop();
  const appEvents = new Emitter<AppEvents>();
  const appearanceEvents = new Emitter<{ changed: [dark: boolean] }>();
  const displayEvents = new Emitter<{ changed: [] }>();
  const channels = new ChannelHub((message, error) => console.error(message, error));
  const windows = new WindowList<MemoryWindow>(() => appEvents.emit('allWindowsClosed'));
  const state = {
    name: 'Ostral Dev',
    dark: false,
    displays: [DISPLAY],
    focusRequests: 0,
    exitCode: undefined as number | undefined,
    sleepBlockers: new Set<number>(),
    thumbnailHandler: undefined as ThumbnailHandler | undefined,
  };
  let lastBlockerId = 0;

  function createWindow(options: WindowOptions | OverlayOptions): MemoryWindow {
    const window = windows.add(new MemoryWindow(windows.nextId(), options));
    // Keeps the focus with one window at a time: the one that gains it takes it from the others,
    // overlays included.
    window.on('focus', () => {
      for (const other of windows.getAll()) if (other !== window) other.blur();
    });
    return window;
  }

  const app: AppFacet = {
    platform: 'linux',
    isPackaged: false,
    version: '1.0.0',
    argv: [],
    paths: {
      application: REPOSITORY,
      build: join(REPOSITORY, 'dist/app'),
      resources: join(REPOSITORY, 'resources'),
      packageResources: REPOSITORY,
      executable: process.execPath,
    },
    devServerUrl: undefined,
    scriptRuntime: { command: process.execPath, env: {} },
    on: appEvents.on,
    setName: (name) => void Object.assign(state, { name }),
    getName: () => state.name,
    // Worked out at each call, so it follows `setName` and a stubbed HOME. At first it ends in
    // ".config/Ostral Dev".
    getUserDataPath: () => join(process.env.HOME ?? '', '.config', state.name),
    requestSingleInstanceLock: async () => true,
    releaseSingleInstanceLock: async () => {},
    whenReady: async () => {},
    focus: () => void state.focusRequests++,
    quit: () => {
      // Goes through `app`, so an `exit` given in `appOverrides` is the one that runs. A listener
      // that prevents the event leaves the exit code undefined.
      if (proceedsUnlessPrevented((event) => appEvents.emit('beforeQuit', event))) app.exit(0);
    },
    // Only records the code. The test process goes on.
    exit: (exitCode) => void Object.assign(state, { exitCode }),
    ...appOverrides,
  };

  const host = {
    app,
    channels,
    windows: {
      ...windows.lookups,
      create: createWindow,
      createOverlay: createWindow,
      supportsTransparency: true,
    },
    dialogs: desktop.dialogs,
    shell: desktop.shell,
    notifications: desktop.notifications,
    appearance: { on: appearanceEvents.on, isDark: () => state.dark },
    displays: {
      on: displayEvents.on,
      getAll: () => state.displays,
      // A test may empty `state.displays`; the default display then still answers here.
      getPrimary: () => state.displays[0] ?? DISPLAY,
      getMatching: (rectangle) => displayMatching(state.displays, rectangle) ?? DISPLAY,
    },
    power: {
      preventDisplaySleep: () => {
        // Ids count up from 1 and are not used again, so stopping one blocker twice cannot end
        // another.
        const id = ++lastBlockerId;
        state.sleepBlockers.add(id);
        return {
          id,
          isStarted: () => state.sleepBlockers.has(id),
          stop: () => void state.sleepBlockers.delete(id),
        };
      },
    },
    thumbnails: { setHandler: (thumbnailHandler) => void Object.assign(state, { thumbnailHandler }) },
  } satisfies Host;

  return {
    ...host,
    desktop,
    state,
    appEvents,
    displayEvents,
    setDark(dark: boolean): void {
      // Set before the event, so that a listener that calls `isDark` gets the new value. Changing
      // `state.dark` directly tells nobody.
      state.dark = dark;
      appearanceEvents.emit('changed', dark);
    },
    /** The real bridge, calling as that page. Read what was pushed from the window's `received`. */
    bridgeFor(id: number): PageBridge {
      // Arguments and answers are cloned, as between processes: neither side can change the
      // other's objects, and a value that cannot be cloned, such as a function, throws.
      return createPageBridge({
        request: async (channel, args) =>
          structuredClone(await channels.request({ id }, channel, structuredClone(args))),
        send: (channel, args) => channels.deliver({ id }, channel, structuredClone(args)),
        subscribe: () => {
          throw new Error("Read pushed events from the window's `received`");
        },
        versions: { node: process.versions.node, chrome: '0', shell: 'memory' },
      });
    },
  };
}
