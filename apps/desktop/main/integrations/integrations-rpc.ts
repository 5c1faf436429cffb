/*
 * Checks what a page sends for the connection commands and hands it to the integration service.
 * Parsing runs inside the async handlers, so bad input rejects the promise before the service is
 * reached. Connecting passes the flow's own answer through; the other commands wait for the
 * service and then answer `ok`, and an error from it rejects.
 */
import { ok } from '@ostral/contract/envelope';
import type { IntegrationsRpc } from '@ostral/contract/rpc/integrations';
import { z } from 'zod';
import type { Handlers } from '../ipc/handlers';
import type { IntegrationService } from './integration-service';

const required = z.string().min(1);
/**
 * `sessionContext` may be left out, but when present it needs both of its ids.
 */
const connectParams = z.object({
  workspaceId: required,
  id: required,
  sourceId: z.guid().optional(),
  sessionContext: z.object({ sessionId: required, authRequestId: required }).optional(),
});
const cancelParams = z.object({ workspaceId: required, integrationId: required });
const disconnectParams = z.object({
  workspaceId: required,
  id: required,
  accountIndex: z.number().optional(),
});
/**
 * `label` may be null but not left out, so a request without it is refused instead of being taken
 * as null.
 */
const labelParams = z.object({
  workspaceId: required,
  slug: required,
  accountIndex: z.number(),
  label: z.string().nullable(),
});

export function createIntegrationRpcs({
  integrationService,
}: {
  integrationService: IntegrationService;
}): Handlers<IntegrationsRpc> {
  return {
    'integrations.connect': async (params) => integrationService.flow.connect(connectParams.parse(params)),
    'integrations.cancelConnect': async (params) => {
      const { workspaceId, integrationId } = cancelParams.parse(params);
      await integrationService.flow.cancel(workspaceId, integrationId);
      return ok({ status: 'cancelled' });
    },
    'integrations.disconnect': async (params) => {
      const { workspaceId, id, accountIndex } = disconnectParams.parse(params);
      await integrationService.disconnect(workspaceId, id, accountIndex);
      return ok();
    },
    'integrations.updateLabel': async (params) => {
      await integrationService.updateLabel(labelParams.parse(params));
      return ok();
    },
  };
}
