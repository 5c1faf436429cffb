import type { AppSettings } from '@ostral/contract/resources/config';
import { readPageSettings } from '@ostral/core/config/settings';
import { loadStoredConfig } from '@ostral/shared/config/config-file';
import { readLocalFeatureGates } from '@ostral/shared/config/feature-gates';
import { loadPreferences } from '@ostral/shared/config/preferences';

/** The flat view of the settings that the pages show. */
export function readSettings(vapiApiKeyConfigured: boolean): AppSettings {
  const { name } = loadPreferences();
  return {
    ...readPageSettings(loadStoredConfig()),
    ...readLocalFeatureGates(),
    elevenLabsConfigured: true,
    hasName: typeof name === 'string' && name.trim() !== '',
    vapiApiKeyConfigured,
  };
}
