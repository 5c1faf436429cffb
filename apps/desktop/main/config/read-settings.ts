import type { AppSettings } from '@ostral/contract/resources/config';
import { readPageSettings } from '@ostral/core/config/settings';
import { isClaudeOAuthConfigured } from '@ostral/shared/auth/claude-oauth-config';
import { getMissingBackendFeatures, isOfferedByBackend } from '@ostral/shared/backend/backend-offer';
import { loadStoredConfig } from '@ostral/shared/config/config-file';
import { readLocalFeatureGates } from '@ostral/shared/config/feature-gates';
import { arePreferencesReadable, loadPreferences } from '@ostral/shared/config/preferences';

/** The flat view of the settings that the pages show. */
export function readSettings(vapiApiKeyConfigured: boolean): AppSettings {
  const { name } = loadPreferences();
  return {
    ...readPageSettings(loadStoredConfig()),
    ...readLocalFeatureGates(),
    elevenLabsConfigured: isOfferedByBackend('transcription'),
    claudeSubscriptionConfigured: isClaudeOAuthConfigured(),
    missingBackendFeatures: getMissingBackendFeatures(),
    // A name that was asked for would replace a file in which only a comma is wrong.
    hasName: Boolean(name?.trim()) || !arePreferencesReadable(),
    vapiApiKeyConfigured,
  };
}
