/*
 * Saves a Vapi API key, reports whether one is stored, and looks up the phone numbers and
 * assistants of the account. Saving and looking up share one path: query the account, turn a
 * failure into an answer for the page, or bring the local selection in line with what was found
 * and notify the pages.
 */
import { fail, type IpcFailure, ok } from '@ostral/contract/envelope';
import type { ConfigRpc } from '@ostral/contract/rpc/config';
import type { VapiFailure } from '@ostral/core/phone/call-request';
import type { VapiDiscovery } from '@ostral/core/phone/vapi-discovery';
import { reconcileLocalVapiSelection } from '@ostral/shared/config/phone-settings';
import { discoverVapiAccount } from '@ostral/shared/phone/discover-vapi-account';
import {
  fingerprintVapiApiKey,
  getStoredVapiApiKey,
  setStoredVapiApiKey,
} from '@ostral/shared/phone/vapi-api-key';
import { z } from 'zod';
import { broadcastInvalidation } from '../ipc/broadcast';
import type { Handlers } from '../ipc/handlers';

type VapiRpc = Pick<
  ConfigRpc,
  'config.saveVapiApiKey' | 'config.getVapiApiKeyStatus' | 'config.discoverVapiAccount'
>;

/**
 * A blank key passes here and is refused by the lookup as a missing key.
 */
const saveParams = z.object({ apiKey: z.string() });
const UPDATE_KEY = { kind: 'action', action: 'Update Vapi API key' } as const;

/**
 * Problems with the key itself lead the user to update it. All other failures offer a retry with
 * backoff, and "upstream" counts as internal.
 */
function vapiDiscoveryError({ code, message }: VapiFailure): IpcFailure {
  if (code === 'unauthorized') return fail('permission_denied', message, UPDATE_KEY);
  if (code === 'missing_key') return fail('input_invalid', message, UPDATE_KEY);
  return fail(code === 'upstream' ? 'internal' : 'provider_unavailable', message, {
    kind: 'retry',
    backoff: true,
  });
}

function adoptDiscovery({ phoneNumbers, assistants }: VapiDiscovery): void {
  reconcileLocalVapiSelection({
    phoneNumberIds: phoneNumbers.map(({ id }) => id),
    assistantIds: assistants.map(({ id }) => id),
  });
  // Sent after the selection is reconciled, so pages that reload now read the new one.
  broadcastInvalidation('config');
}

/**
 * Pages get a fingerprint to recognise the key by, not the key itself.
 */
function statusOf(apiKey: string | undefined) {
  return {
    configured: apiKey !== undefined,
    fingerprint: apiKey === undefined ? null : fingerprintVapiApiKey(apiKey),
  };
}

export function createVapiRpcs(apiUrl?: string): Handlers<VapiRpc> {
  return {
    'config.saveVapiApiKey': async (params) => {
      const { apiKey } = saveParams.parse(params);
      // The lookup doubles as the check of the key. If it fails, nothing is stored and an earlier
      // key stays in place.
      const discovery = await discoverVapiAccount({ apiKey, apiUrl });
      if (!discovery.ok) return vapiDiscoveryError(discovery);
      // Stored before the selection changes, so a failed write leaves the selection as it was.
      await setStoredVapiApiKey(apiKey);
      adoptDiscovery(discovery.data);
      return ok({ discovery: discovery.data, apiKeyStatus: statusOf(apiKey) });
    },

    'config.getVapiApiKeyStatus': async () => ok(statusOf(await getStoredVapiApiKey())),

    'config.discoverVapiAccount': async () => {
      const apiKey = await getStoredVapiApiKey();
      if (!apiKey)
        return fail('input_invalid', 'Save a Vapi API key first.', {
          kind: 'action',
          action: 'Save Vapi API key',
        });
      const discovery = await discoverVapiAccount({ apiKey, apiUrl });
      // A failed lookup leaves both the stored key and the selection untouched.
      if (!discovery.ok) return vapiDiscoveryError(discovery);
      adoptDiscovery(discovery.data);
      return ok(discovery.data);
    },
  };
}
