import type { Rectangle } from '@ostral/contract/rectangle';

/** The window of another application in which the user works. */
export interface FocusedAppSnapshot {
  bundleId: string;
  ownerName: string;
  pid: number;
  windowId: number;
  title: string;
  url?: string;
  appRect: Rectangle;
  isFullScreen: boolean;
}

export interface FocusedAppEvent extends FocusedAppSnapshot {
  displayId: number;
}

/** In lower case, with the port when the address has one. */
export function extractHost(url: string | undefined): string | undefined {
  return URL.parse(url ?? '')?.host.toLowerCase() || undefined;
}

/** What counts as one application to the sprite: in a browser, each site does. */
export function appKeyForEvent({ bundleId, ownerName, url }: FocusedAppSnapshot): string {
  const host = extractHost(url);
  return [bundleId, ownerName, ...(host ? [host] : [])].join('|');
}

export function isSameRectangle(a: Rectangle, b: Rectangle): boolean {
  return a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;
}
