import type { ScreenPermissionStatus } from '@ostral/contract/floating-sprite';
import type { Host } from '@ostral/host/host';
import { followLog } from './follow-log';

type Screen = Pick<Host, 'privacy' | 'capture'>;

/** The picture that goes with a request for suggestions is kept small, to keep that call fast. */
const CAPTURE_SIZES = {
  thumbnail: { width: 1024, height: 640 },
  attachment: { width: 1440, height: 900 },
};

export function getScreenPermissionStatus({ privacy }: Screen): ScreenPermissionStatus {
  return privacy?.getScreenRecordingStatus() ?? 'unsupported';
}

/** Nothing without the system's permission or when the capture fails: every caller can do without a picture. */
export async function captureFocusedWindowPng(
  screen: Screen,
  windowId: number,
  size: keyof typeof CAPTURE_SIZES,
): Promise<Uint8Array | undefined> {
  const permission = getScreenPermissionStatus(screen);
  if (permission !== 'granted') {
    followLog.info('screenshot skipped', { permission });
    return undefined;
  }
  try {
    const png = await screen.capture?.captureWindow(windowId, CAPTURE_SIZES[size]);
    return png?.length ? png : undefined;
  } catch (error) {
    followLog.warn('captureFocusedWindowPng failed', error);
    return undefined;
  }
}
