import type { Rectangle } from '@ostral/contract/rectangle';

export interface PrivacyFacet {
  /** With `prompt`, an untrusted application makes the system ask the user. */
  isAccessibilityTrusted(prompt: boolean): boolean;
  getScreenRecordingStatus(): 'not-determined' | 'granted' | 'denied' | 'restricted' | 'unknown';
}

export interface CaptureFacet {
  /** A PNG of any application's window, by the system's window id, that fits `size`; null when not found. */
  captureWindow(windowId: number, size: Pick<Rectangle, 'width' | 'height'>): Promise<Uint8Array | null>;
}

/** Without this facet the web engine asks the user to choose a device. */
export interface DevicesFacet {
  /** Lets pages use HID devices of this one kind, and picks the first such device without asking. */
  allowOnlyHidDevice(device: { vendorId: number; productId: number }): void;
}
