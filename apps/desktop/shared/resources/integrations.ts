import type { IntegrationDetail, IntegrationListItem } from '@ostral/core/integrations/integration';

export interface IntegrationsResource {
  list: { params: { workspaceId: string }; result: IntegrationListItem[] };
  /** `id` is a slug or a display slug. */
  get: { params: { workspaceId: string; id: string }; result: IntegrationDetail };
}
