import { getPhoneCallProvider } from '../config/phone-settings';
import type { PhoneCallProvider } from './call-provider';
import { createLocalVapiProvider } from './local-vapi-provider';
import { createOstralManagedProvider } from './managed-provider';

/** The provider that the settings name now, which need not be the one that placed an earlier call. */
export function createConfiguredProvider(sessionId: string): PhoneCallProvider {
  return getPhoneCallProvider() === 'vapi'
    ? createLocalVapiProvider()
    : createOstralManagedProvider(sessionId);
}
