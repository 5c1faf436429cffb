import { MINIMAX_CONNECTION_SLUG } from '@ostral/core/llm-connections/provider-presets';
import { isOfferedByBackend } from '../backend/backend-offer';

/** A managed connection has no key in the settings: what it sends, or the key behind it, was given at the sign-in. */
export function describeRefusedManagedAccess(connectionSlug: string | undefined): string {
  if (isOfferedByBackend('includedUsage')) return 'Access refused. Sign out of Ostral and sign in again.';
  return connectionSlug === MINIMAX_CONNECTION_SLUG
    ? 'MiniMax refused the key, or has none. Check "minimax" in backend/settings.json in Ostral\'s configuration folder.'
    : 'API key refused. To enter another, sign out of Ostral and sign in again.';
}
