/*
 * Offers Electron's system services as facets: theme, displays, power, privacy, window capture and
 * devices. Appearance, displays and the power monitor can be created before Electron is ready,
 * because listeners subscribe to an Emitter that is connected to Electron later. Their getters ask
 * Electron at each call, so no state is cached that could grow stale.
 */
import {
  app,
  desktopCapturer,
  nativeTheme,
  powerMonitor,
  powerSaveBlocker,
  screen,
  session,
  systemPreferences,
} from 'electron';
import { Emitter } from '../emitter';
import type { AppearanceFacet, DisplaysFacet } from '../facets/displays';
import type { PowerFacet, PowerMonitorFacet } from '../facets/power';
import type { CaptureFacet, DevicesFacet, PrivacyFacet } from '../facets/privacy';

export function createElectronAppearance(): AppearanceFacet {
  const events = new Emitter<{ changed: [dark: boolean] }>();
  // The event also fires for other theme changes, such as high contrast, so listeners may get the
  // same value twice in a row.
  void app
    .whenReady()
    .then(() => nativeTheme.on('updated', () => events.emit('changed', nativeTheme.shouldUseDarkColors)));
  return { on: events.on, isDark: () => nativeTheme.shouldUseDarkColors };
}

export function createElectronDisplays(): DisplaysFacet {
  const events = new Emitter<{ changed: [] }>();
  // Listeners get no details and have to read the displays again.
  const changed = () => events.emit('changed');
  void app
    .whenReady()
    .then(() =>
      screen
        .on('display-added', changed)
        .on('display-removed', changed)
        .on('display-metrics-changed', changed),
    );
  return {
    on: events.on,
    // Electron's screen module works only once the application is ready, so this and the two
    // getters below must not be called earlier.
    getAll: () => screen.getAllDisplays(),
    getPrimary: () => screen.getPrimaryDisplay(),
    getMatching: (rectangle) => screen.getDisplayMatching(rectangle),
  };
}

export function createElectronPowerMonitor(): PowerMonitorFacet {
  const events = new Emitter<{ suspend: []; resume: [] }>();
  void app
    .whenReady()
    .then(() =>
      powerMonitor.on('suspend', () => events.emit('suspend')).on('resume', () => events.emit('resume')),
    );
  return {
    on: events.on,
    getIdleState: (thresholdSeconds) => powerMonitor.getSystemIdleState(thresholdSeconds),
  };
}

export const power: PowerFacet = {
  preventDisplaySleep() {
    // Each call starts a blocker with its own id, so the display may sleep again once the last one
    // is stopped.
    const id = powerSaveBlocker.start('prevent-display-sleep');
    return {
      id,
      isStarted: () => powerSaveBlocker.isStarted(id),
      stop: () => void powerSaveBlocker.stop(id),
    };
  },
};

export const privacy: PrivacyFacet = {
  // With prompt set, macOS asks the user if the access is missing. The result is the state at this
  // moment, not the user's reply.
  isAccessibilityTrusted: (prompt) => systemPreferences.isTrustedAccessibilityClient(prompt),
  getScreenRecordingStatus: () => systemPreferences.getMediaAccessStatus('screen'),
};

export const capture: CaptureFacet = {
  async captureWindow(windowId, thumbnailSize) {
    const sources = await desktopCapturer.getSources({
      types: ['window'],
      thumbnailSize,
      fetchWindowIcons: false,
    });
    // Ids have the form window:42:0. The colon after the number is needed, as window 4 would
    // otherwise also match window 42.
    const thumbnail = sources.find((source) => source.id.startsWith(`window:${windowId}:`))?.thumbnail;
    // Null stands both for a window that was not found and for one whose picture is empty.
    return thumbnail?.isEmpty() === false ? thumbnail.toPNG() : null;
  },
};

export const devices: DevicesFacet = {
  allowOnlyHidDevice({ vendorId, productId }) {
    // The tests with `in` are needed because some kinds of device lack these fields. Both ids must
    // match.
    const isAllowed = (device: object) =>
      'vendorId' in device &&
      device.vendorId === vendorId &&
      'productId' in device &&
      device.productId === productId;
    // Electron asks this for other kinds of device too, so a USB device with the same two ids is
    // refused by its type.
    session.defaultSession.setDevicePermissionHandler(
      ({ deviceType, device }) => deviceType === 'hid' && isAllowed(device),
    );
    session.defaultSession.on('select-hid-device', (event, { deviceList }, choose) => {
      event.preventDefault();
      // Without a match the id is undefined, which cancels the page's request.
      choose(deviceList.find(isAllowed)?.deviceId);
    });
  },
};
