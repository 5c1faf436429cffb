import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { isReadyToSend } from '@ostral/action-cards-core/status';

export function isActionCardSendable({ status }: ActionCard): boolean {
  return isReadyToSend(status);
}

/** How services say that a message, its address or the account was at fault, so that nothing went out. */
const REFUSAL =
  /\b4\d\d\b|not[_ ](?:in|found|allowed|permitted|supported|valid|connected|enabled|authori[sz]ed)|no such|does(?:n't| not) exist|invalid|missing|required|must|denied|forbidden|unauthori[sz]ed|blocked|rejected|refused|disabled|archived|expired|quota|rate[_ ]?limit|too[_ ](?:long|large|many|big)/i;

/** The last send may have gone out, so another takes more than one press. */
export function mayAlreadyBeSent({ sendError }: ActionCard): boolean {
  if (sendError?.class !== 'vendor_rejected') return sendError?.class === 'outcome_unknown';
  return !sendError.vendorCode && !REFUSAL.test(sendError.message ?? '');
}
