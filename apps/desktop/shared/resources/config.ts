import type { BackendFeature } from '@ostral/core/backend/backend-features';
import type { PageSettings } from '@ostral/core/config/settings';

export interface AppSettings extends PageSettings {
  /** Whether the backend transcribes dictation. */
  elevenLabsConfigured: boolean;
  /** Whether this build can sign in with a Claude subscription. */
  claudeSubscriptionConfigured: boolean;
  missingBackendFeatures: readonly BackendFeature[];
  hasName: boolean;
  vapiApiKeyConfigured: boolean;
}

/** A value that is null, or left out, removes the setting. */
export type SettingUpdate = {
  [Key in keyof PageSettings]: { key: Key; value: PageSettings[Key] };
}[keyof PageSettings];

export interface ConfigResource {
  get: { params: void; result: AppSettings };
  list: { params: void; result: AppSettings };
  update: { params: SettingUpdate; result: null };
}
