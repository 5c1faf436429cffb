import { isOfferedByBackend } from '../backend/backend-offer';

/** A managed connection has no key in the settings: what it sends, or the key behind it, was given at the sign-in. */
export function describeRefusedManagedAccess(): string {
  return isOfferedByBackend('includedUsage')
    ? 'Access refused. Sign out of Ostral and sign in again.'
    : 'API key refused. To enter another, sign out of Ostral and sign in again.';
}
