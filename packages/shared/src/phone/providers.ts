import type { BackendFetch } from '../backend/backend-fetch';
import { getPhoneCallProvider } from '../config/phone-settings';
import type { PhoneCallProvider } from './call-provider';
import { createLocalVapiProvider } from './local-vapi-provider';
import { createOstralManagedProvider } from './managed-provider';

/** The provider that the settings name now, which need not be the one that placed an earlier call. */
export function createConfiguredProvider(backendFetch: BackendFetch | null): PhoneCallProvider {
  return getPhoneCallProvider() === 'vapi'
    ? createLocalVapiProvider()
    : createOstralManagedProvider(backendFetch);
}
