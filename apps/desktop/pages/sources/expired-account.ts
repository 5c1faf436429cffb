import { parseDisplaySlug } from '@ostral/core/integrations/display-slug';
import type { ConnectedAccount, IntegrationListItem } from '@ostral/core/integrations/integration';

/** The account that a connect should renew rather than add to. */
export function expiredAccount(app: IntegrationListItem | undefined): ConnectedAccount | undefined {
  return app?.connectedAccounts?.find(({ state }) => state === 'auth_required');
}

/** The same for a display slug, which may name one account: "gmail-2". */
export function findExpiredAccount(
  integrations: readonly IntegrationListItem[],
  displaySlug: string,
): ConnectedAccount | undefined {
  const app = integrations.find(({ id }) => id === displaySlug);
  if (app) return expiredAccount(app);
  const named = parseDisplaySlug(displaySlug);
  return integrations
    .find(({ id }) => id === named?.slug)
    ?.connectedAccounts?.find(({ accountIndex }) => accountIndex === named?.accountIndex);
}
