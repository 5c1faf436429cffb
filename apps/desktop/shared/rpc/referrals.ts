export interface ReferralCode {
  code: string;
  shareUrl: string;
}

export interface ReferralInvite {
  email: string;
  /** "redeemed" once the friend pays. */
  status: string;
}

export interface ReferralsRpc {
  'referrals.getCode': { params: void; result: ReferralCode };
  'referrals.getInvites': { params: void; result: { invites: ReferralInvite[] } };
  /** Without a code, the backend makes up a new one. */
  'referrals.updateCode': { params: { code?: string }; result: ReferralCode };
}
