/**
 * Types the calls for browser profiles: the list shows each one's folder, but opening one takes
 * just a `profileId`.
 */
export interface BrowserProfileListItem {
  id: string;
  label: string;
  /** The profile's folder. */
  detail: string;
  kind: 'ostral-chrome' | 'playwright';
}

export interface BrowserRpc {
  'platform.openOstralChrome': { params: void; result: void };
  'platform.listBrowserProfiles': { params: void; result: { profiles: BrowserProfileListItem[] } };
  'platform.openBrowserProfile': { params: { profileId: string }; result: void };
}
