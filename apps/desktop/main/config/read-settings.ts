import type { AppSettings } from '@ostral/contract/resources/config';
import { loadStoredConfig } from '@ostral/shared/config/config-file';
import {
  getCodeModeEnabled,
  getTasksAlphaEnabled,
  getThinCloudEnabled,
} from '@ostral/shared/config/feature-gates';
import {
  getLocalVapiSelection,
  getPhoneCallProvider,
  getPhoneCallsEnabled,
} from '@ostral/shared/config/phone-settings';
import { loadPreferences } from '@ostral/shared/config/preferences';
import {
  getAutoCapitalisation,
  getDefaultContextWindowBeforeCompaction,
  getDefaultEffort,
  getDictationToggleShortcut,
  getKeepAwakeWhileRunning,
  getNotificationsEnabled,
  getOnboardingStep,
  getSendMessageKey,
  getSpellCheck,
  getToolCallsExpandedByDefault,
  getZoomLevel,
} from '@ostral/shared/config/settings';

/** The flat view of the settings that the pages show. */
export function readSettings(vapiApiKeyConfigured: boolean): AppSettings {
  const { name } = loadPreferences();
  const vapi = getLocalVapiSelection();
  const tasksAlphaEnabled = getTasksAlphaEnabled();
  return {
    notificationsEnabled: getNotificationsEnabled(),
    autoCapitalisation: getAutoCapitalisation(),
    sendMessageKey: getSendMessageKey(),
    spellCheck: getSpellCheck(),
    toolCallsExpandedByDefault: getToolCallsExpandedByDefault(),
    keepAwake: getKeepAwakeWhileRunning(),
    zoomLevel: getZoomLevel(),
    dictationToggleShortcut: getDictationToggleShortcut(),
    elevenLabsConfigured: true,
    onboardingStep: getOnboardingStep(),
    onboardingSessionId: loadStoredConfig()?.onboardingSessionId,
    hasName: typeof name === 'string' && name.trim() !== '',
    phoneCallsEnabled: getPhoneCallsEnabled(),
    phoneCallProvider: getPhoneCallProvider(),
    vapiApiKeyConfigured,
    vapiPhoneNumberId: vapi.phoneNumberId,
    vapiAssistantId: vapi.assistantId,
    tasksAlphaEnabled,
    todoListBetaEnabled: tasksAlphaEnabled,
    thinCloudEnabled: getThinCloudEnabled(),
    codeModeEnabled: getCodeModeEnabled(),
    defaultEffort: getDefaultEffort(),
    defaultContextWindowBeforeCompaction: getDefaultContextWindowBeforeCompaction(),
  };
}
