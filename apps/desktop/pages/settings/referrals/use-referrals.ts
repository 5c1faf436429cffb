/*
 * Loads the referral code and the invites together and keeps them as one state, so the page never
 * has to show half of the data.
 */
import type { ReferralCode, ReferralInvite } from '@ostral/contract/rpc/referrals';
import { useCallback, useEffect, useState } from 'react';
import { rpcResponse } from '../../bridge-client/requests';
import { trackUiAnalyticsEvent } from '../../telemetry/analytics';

type Referrals =
  | { status: 'loading' }
  | { status: 'error'; message: string }
  | { status: 'ready'; codeData: ReferralCode; invites: ReferralInvite[] };

/**
 * A refused request resolves with `ok` false and is turned into an error state here. A rejection
 * passes through to `load`, which has its own message for it.
 */
async function loadReferrals(): Promise<Referrals> {
  const [code, activity] = await Promise.all([
    rpcResponse('referrals.getCode'),
    rpcResponse('referrals.getInvites'),
  ]);
  // Tracked even when the invites failed to load, so the event doesn't depend on the page becoming
  // ready.
  if (code.ok)
    trackUiAnalyticsEvent({ type: 'referral_code_viewed', properties: { referral_code: code.data.code } });
  if (code.ok && activity.ok) return { status: 'ready', codeData: code.data, invites: activity.data.invites };
  const codeError = !code.ok && (code.error.message || 'Unable to load referral code');
  const activityError = !activity.ok && activity.error.message;
  // If both requests fail, the message about the invites wins. Empty messages fall through to the
  // next choice.
  return { status: 'error', message: activityError || codeError || 'Unable to load referral activity' };
}

export function useReferrals() {
  const [referrals, setReferrals] = useState<Referrals>({ status: 'loading' });
  // Must keep its identity between renders: the effect below depends on it and would otherwise
  // load again after each state change.
  const load = useCallback(() => {
    setReferrals({ status: 'loading' });
    loadReferrals().then(setReferrals, () =>
      setReferrals({ status: 'error', message: 'Unable to load referral details' }),
    );
  }, []);
  useEffect(load, [load]);

  function setCode(codeData: ReferralCode): void {
    // Ignored unless the data is ready, since there are no invites to keep beside the new code.
    setReferrals((current) => (current.status === 'ready' ? { ...current, codeData } : current));
  }

  return { referrals, load, setCode };
}
