/** The part of WebHID, and of choosing an audio output, that the handset uses and the DOM types lack. */

interface HIDInputReportEvent extends Event {
  readonly reportId: number;
  readonly data: DataView;
}

interface HIDDevice {
  readonly vendorId: number;
  readonly productId: number;
  readonly opened: boolean;
  open(): Promise<void>;
  addEventListener(
    type: 'inputreport',
    listener: (event: HIDInputReportEvent) => void,
    options?: AddEventListenerOptions,
  ): void;
  removeEventListener(type: 'inputreport', listener: (event: HIDInputReportEvent) => void): void;
}

interface HID {
  getDevices(): Promise<HIDDevice[]>;
  requestDevice(options: { filters: { vendorId: number; productId: number }[] }): Promise<HIDDevice[]>;
  addEventListener(
    type: 'connect' | 'disconnect',
    listener: (event: Event & { device: HIDDevice }) => void,
    options?: AddEventListenerOptions,
  ): void;
}

interface Navigator {
  readonly hid?: HID;
}

interface AudioContext {
  setSinkId?(deviceId: string): Promise<void>;
}
