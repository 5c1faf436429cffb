import { parseDisplaySlug } from '@ostral/core/integrations/display-slug';
import type { IntegrationListItem } from '@ostral/core/integrations/integration';

/** The account that a connect should renew rather than add to. */
export function expiredAccountId(app: IntegrationListItem | undefined): string | undefined {
  return app?.connectedAccounts?.find(({ state }) => state === 'auth_required')?.id;
}

/** The same for a display slug, which may name one account: "gmail-2". */
export function findExpiredAccountId(
  integrations: readonly IntegrationListItem[],
  displaySlug: string,
): string | undefined {
  const app = integrations.find(({ id }) => id === displaySlug);
  if (app) return expiredAccountId(app);
  const named = parseDisplaySlug(displaySlug);
  return integrations
    .find(({ id }) => id === named?.slug)
    ?.connectedAccounts?.find(({ accountIndex }) => accountIndex === named?.accountIndex)?.id;
}
