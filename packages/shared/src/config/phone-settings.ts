import type { PhoneCallProvider, StoredConfig } from '@ostral/core/config/stored-config';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { loadStoredConfig, setConfigValue, withConfig } from './config-file';

export interface VapiSelection {
  phoneNumberId?: string;
  assistantId?: string;
}

export function getPhoneCallsEnabled(): boolean {
  return loadStoredConfig()?.phoneCallsEnabled ?? false;
}

export function setPhoneCallsEnabled(enabled: boolean): void {
  setConfigValue('phoneCallsEnabled', enabled);
}

export function getPhoneCallProvider(): PhoneCallProvider {
  return loadStoredConfig()?.phoneCallProvider === 'vapi' ? 'vapi' : 'ostral';
}

export function setPhoneCallProvider(provider: PhoneCallProvider): void {
  setConfigValue('phoneCallProvider', provider);
}

function selectionIn(config: StoredConfig | null): VapiSelection {
  return {
    phoneNumberId: trimmedText(config?.vapiPhoneNumberId),
    assistantId: trimmedText(config?.vapiAssistantId),
  };
}

export function getLocalVapiSelection(): VapiSelection {
  return selectionIn(loadStoredConfig());
}

export function setLocalVapiPhoneNumberId(id?: string | null): void {
  setConfigValue('vapiPhoneNumberId', trimmedText(id));
}

export function setLocalVapiAssistantId(id?: string | null): void {
  setConfigValue('vapiAssistantId', trimmedText(id));
}

/** Keeps each stored choice while the platform still offers it, and otherwise takes the first on offer. */
export function reconcileLocalVapiSelection(offered: {
  phoneNumberIds: readonly string[];
  assistantIds: readonly string[];
}): VapiSelection {
  const choose = (ids: readonly string[], stored?: string) =>
    stored && ids.includes(stored) ? stored : ids[0];
  const selection = withConfig((config) => {
    const stored = selectionIn(config);
    config.vapiPhoneNumberId = choose(offered.phoneNumberIds, stored.phoneNumberId);
    config.vapiAssistantId = choose(offered.assistantIds, stored.assistantId);
    return selectionIn(config);
  });
  return selection ?? {};
}
