import type { IntegrationListItem } from '@ostral/core/integrations/integration';

/** The account that a connect should renew rather than add to. */
export function expiredAccountId(app: IntegrationListItem | undefined): string | undefined {
  return app?.connectedAccounts?.find(({ state }) => state === 'auth_required')?.id;
}
