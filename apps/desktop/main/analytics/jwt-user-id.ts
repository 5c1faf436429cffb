import { UserId } from '@ostral/ids/kinds';
import { decodeJwt } from 'jose';

/** The signature is not checked: the id only labels analytics events. */
export function decodeUserIdFromJwt(jwt: string): UserId | undefined {
  try {
    const claim = String(decodeJwt(jwt).user_id);
    return UserId.is(claim) ? claim : UserId.fromUuid(claim);
  } catch {
    return undefined;
  }
}
