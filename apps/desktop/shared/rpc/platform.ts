/**
 * Types the page's requests to the operating system: the badge, external links, saving files and
 * permissions. The calls that open a settings pane return nothing, so a caller learns of a changed
 * permission only by asking for its state again. Screen recording reports one of six states, while
 * the other permissions answer with a boolean.
 */
export type ScreenPermissionStatus =
  'granted' | 'denied' | 'restricted' | 'not-determined' | 'unknown' | 'unsupported';

export interface PlatformRpc {
  'platform.updateBadge': { params: { count: number }; result: void };
  'platform.clearBadge': { params: void; result: void };
  'platform.setBadgeIcon': { params: { dataUrl: string }; result: void };
  'platform.openExternalUrl': { params: { url: string }; result: void };
  'platform.saveFileAs': {
    params: { path: string };
    /**
     * `path` can be read only after `saved` has been checked.
     */
    result: { saved: false } | { saved: true; path: string };
  };
  'platform.requestFullDiskAccess': { params: void; result: { granted: boolean } };
  'platform.openFullDiskAccessSettings': { params: void; result: void };
  'platform.isAccessibilityTrusted': { params: void; result: { trusted: boolean } };
  'platform.requestAccessibilityTrust': { params: void; result: { trusted: boolean } };
  'platform.openAccessibilitySettings': { params: void; result: void };
  'platform.getScreenRecordingPermissionStatus': { params: void; result: { status: ScreenPermissionStatus } };
  'platform.openScreenRecordingSettings': { params: void; result: void };
}
