/** What windows know of the sign-in. */
export type AuthStatus = { authenticated: true; userEmail: string } | { authenticated: false };

export type HandoffFailureReason =
  'no_pending' | 'expired' | 'state_mismatch' | 'exchange_failed' | 'session_failed';
