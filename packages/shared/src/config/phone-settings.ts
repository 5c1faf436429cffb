/*
 * Reads the phone settings from the stored configuration and brings the chosen number and
 * assistant in line with what is on offer. Plain reads and the reconciling both take the selection
 * from selectionIn, so they see the same settings. Only the reconciling writes.
 */
import { readSetting } from '@ostral/core/config/settings';
import type { PhoneCallProvider, StoredConfig } from '@ostral/core/config/stored-config';
import { isOfferedByBackend } from '../backend/backend-offer';
import { loadStoredConfig, withConfig } from './config-file';

export interface VapiSelection {
  phoneNumberId?: string;
  assistantId?: string;
}

/** Without managed calls, the user's own account places them. */
export function getPhoneCallProvider(): PhoneCallProvider {
  // The stored provider is ignored but not changed while calls are not offered, so it counts again
  // once they are.
  return isOfferedByBackend('calls') ? readSetting(loadStoredConfig(), 'phoneCallProvider') : 'vapi';
}

function selectionIn(config: StoredConfig | null): VapiSelection {
  return {
    phoneNumberId: readSetting(config, 'vapiPhoneNumberId'),
    assistantId: readSetting(config, 'vapiAssistantId'),
  };
}

export function getLocalVapiSelection(): VapiSelection {
  return selectionIn(loadStoredConfig());
}

/** Keeps a choice that the platform still offers, and the choice of none. Otherwise takes the first on offer. */
export function reconcileLocalVapiSelection(offered: {
  phoneNumberIds: readonly string[];
  assistantIds: readonly string[];
}): VapiSelection {
  // With "a" and "b" on offer, a stored "b" stays, "x" or nothing becomes "a", and "" stays as the
  // choice of none. An empty offer turns everything but "" into undefined.
  const choose = (ids: readonly string[], stored?: string) =>
    stored === '' || (stored && ids.includes(stored)) ? stored : ids[0];
  const selection = withConfig((config) => {
    const stored = selectionIn(config);
    config.vapiPhoneNumberId = choose(offered.phoneNumberIds, stored.phoneNumberId);
    config.vapiAssistantId = choose(offered.assistantIds, stored.assistantId);
    return selectionIn(config);
  });
  return selection ?? {};
}
