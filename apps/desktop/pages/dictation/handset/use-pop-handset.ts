/*
 * Turns WebHID input reports into single and double presses and keeps the controller's connection
 * state current. The link created by the hook owns the attached device and the press detector.
 * Watching picks up a device already permitted and follows plugging and unplugging; connect asks
 * for permission. All these routes end in attach, and both unplugging and unmounting end in
 * detach.
 */
import { useEffect, useState } from 'react';
import { useLatest } from '../../ui/use-latest';
import { setHandsetConnected, showHandsetActivation, useHandsetConnected } from './handset-controller';
import { createPressDetector } from './press-detector';

const HANDSET_IDS = { vendorId: 0x2d1d, productId: 0x000f };
const BUTTON_REPORT_ID = 1;
const PLAY_PAUSE_BIT = 0b100;
const DOUBLE_PRESS_MS = 400;

function isHandset({ vendorId, productId }: HIDDevice): boolean {
  return vendorId === HANDSET_IDS.vendorId && productId === HANDSET_IDS.productId;
}

function isButtonPress({ reportId, data }: HIDInputReportEvent): boolean {
  // The length check comes first because getUint8 throws on an empty view. Other bits may be set
  // too: 0b101 counts, 0b011 does not.
  return reportId === BUTTON_REPORT_ID && data.byteLength > 0 && (data.getUint8(0) & PLAY_PAUSE_BIT) !== 0;
}

function createHandsetLink(onSingle: () => void, onDouble: () => void) {
  const detector = createPressDetector({ thresholdMs: DOUBLE_PRESS_MS, onSingle, onDouble });
  let attached: HIDDevice | undefined;

  function onReport(event: HIDInputReportEvent): void {
    if (isButtonPress(event)) detector.press();
  }

  async function attach(device: HIDDevice | undefined, reason: 'paired' | 'hotplug' | 'manual') {
    if (!device) return;
    // WebHID rejects opening a device that is already open.
    if (!device.opened) await device.open();
    // Adding the same function twice has no effect, so attaching a device again does not double
    // its presses.
    device.addEventListener('inputreport', onReport);
    attached = device;
    setHandsetConnected(true);
    // A handset found at startup connects quietly; only plugging it in or choosing it by hand
    // brings up the greeting.
    if (reason !== 'paired') showHandsetActivation();
  }

  function detach(): void {
    attached?.removeEventListener('inputreport', onReport);
    attached = undefined;
    setHandsetConnected(false);
  }

  const warn = (error: unknown) => console.warn('[pop-phone-bridge] Could not open the handset:', error);

  return {
    watch(): () => void {
      const { hid } = navigator;
      const stop = new AbortController();
      const { signal } = stop;
      hid
        ?.getDevices()
        .then((devices) => attach(devices.find(isHandset), 'paired'))
        .catch(warn);
      hid?.addEventListener(
        'connect',
        ({ device }) => isHandset(device) && attach(device, 'hotplug').catch(warn),
        { signal },
      );
      hid?.addEventListener('disconnect', ({ device }) => device === attached && detach(), { signal });
      return () => {
        // The signal removes the connect and disconnect listeners. Cancelling the detector keeps a
        // single press still waiting out its 400 ms from firing after unmount.
        stop.abort();
        detector.cancel();
        detach();
      };
    },
    /** Asks the user for the device, which needs a click. */
    async connect(): Promise<void> {
      // Closing the chooser without a choice yields an empty list, so attach receives undefined
      // and returns.
      await navigator.hid
        ?.requestDevice({ filters: [HANDSET_IDS] })
        .then(([device]) => attach(device, 'manual'))
        .catch(warn);
    },
  };
}

/** Listens to the button of a Native Union POP handset. One per window. */
export function usePopHandset(handlers: { onSinglePress: () => void; onDoublePress: () => void }) {
  const latest = useLatest(handlers);
  // State keeps one link for the component's life. The arrows read the latest handlers at the
  // moment of the press, so new handlers need no new listener.
  const [link] = useState(() =>
    createHandsetLink(
      () => latest.current.onSinglePress(),
      () => latest.current.onDoublePress(),
    ),
  );
  useEffect(() => link.watch(), [link]);
  return { isConnected: useHandsetConnected(), connect: link.connect };
}
