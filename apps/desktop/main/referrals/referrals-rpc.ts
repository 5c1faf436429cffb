import { fail, ok } from '@ostral/contract/envelope';
import type { ReferralsRpc } from '@ostral/contract/rpc/referrals';
import { isRecord } from '@ostral/core/json/is-record';
import { z } from 'zod';
import { jsonRequest } from '../backend/api-client';
import { readBackendData, readBackendError } from '../backend/backend-envelope';
import type { BackendFetch } from '../backend/backend-fetch';
import type { Handlers } from '../ipc/handlers';

const referralCode = z.looseObject({ code: z.string(), shareUrl: z.string() });
const referralInvites = z.looseObject({
  invites: z.array(z.looseObject({ email: z.string(), status: z.string() })),
});

const RETRY = { kind: 'retry' } as const;

export function createReferralRpcs({ backendFetch }: { backendFetch: BackendFetch }): Handlers<ReferralsRpc> {
  async function read<Data>(path: string, schema: z.ZodType<Data>, failure: string) {
    const response = await backendFetch(path);
    return response.ok ? ok(await readBackendData(response, schema)) : fail('internal', failure, RETRY);
  }

  return {
    'referrals.getCode': () => read('/api/referrals/code', referralCode, 'Failed to get referral code'),

    'referrals.getInvites': () => read('/api/referrals/invites', referralInvites, 'Failed to get invites'),

    'referrals.updateCode': async (params) => {
      // The backend has the rules for a code, and its refusal is what the page shows.
      const code = isRecord(params) ? params.code : undefined;
      const response = await backendFetch('/api/referrals/code/update', jsonRequest('PUT', { code }));
      if (response.ok) return ok(await readBackendData(response, referralCode));
      if (response.status === 429 || response.status >= 500)
        return fail('internal', 'Server error — please try again', RETRY);
      return fail('input_invalid', (await readBackendError(response)).message || 'Failed to update code');
    },
  };
}
