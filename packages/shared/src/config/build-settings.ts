/** What a publisher sets in the environment of the build, which writes it into the package. All are empty by default. */
export type BuildSettings = Partial<
  Record<
    | 'OSTRAL_MIXPANEL_TOKEN'
    | 'OSTRAL_PROD_BACKEND_URL'
    | 'OSTRAL_PROD_WEB_URL'
    | 'OSTRAL_LINK_LIVE_CHAT'
    | 'OSTRAL_LINK_SCHEDULE_CALL',
    string
  >
>;

declare const __BUILD_SETTINGS__: BuildSettings | undefined;

/** Code that runs from its sources, as tests do, has none. */
export const BUILD_SETTINGS: BuildSettings =
  typeof __BUILD_SETTINGS__ === 'undefined' ? {} : __BUILD_SETTINGS__;
