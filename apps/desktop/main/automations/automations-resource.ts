/*
 * Exposes the automation service to the windows as a set of request handlers. Each handler is made
 * by one helper that checks the raw parameters against a schema, calls the service and wraps the
 * outcome with a message for failures and a mark of whether a retry makes sense. Creating,
 * updating and deleting are marked final; reading and running are marked as open to a retry.
 */
import type { AutomationsResource } from '@ostral/contract/resources/automations';
import { z } from 'zod';
import { answer } from '../ipc/answer';
import type { ResourceHandlers } from '../ipc/handlers';
import type { AutomationService } from './automation-service';

const nonEmpty = z.string().min(1);
const workspaceParams = z.object({ workspaceId: nonEmpty });
const automationParams = workspaceParams.extend({ id: nonEmpty });
// The store validates the input.
const createParams = workspaceParams.extend({ input: z.unknown() });
const updateParams = automationParams.extend({ input: z.unknown() });
/**
 * The limit may be left out, but zero, negative numbers and fractions are refused before the
 * history is read.
 */
const runsParams = workspaceParams.extend({ automationId: nonEmpty, limit: z.int().positive().optional() });

function operation<Schema extends z.ZodType, Data>(
  schema: Schema,
  fallback: string,
  failure: 'retry' | 'final',
  perform: (params: z.output<Schema>) => Data | Promise<Data>,
) {
  // Parsing happens inside the callback, so malformed parameters take the same way through answer
  // as an error that the service throws.
  return (params: unknown) => answer(fallback, failure, () => perform(schema.parse(params)));
}

export function createAutomationsHandler(service: AutomationService): ResourceHandlers<AutomationsResource> {
  return {
    list: operation(workspaceParams, 'Failed to list automations', 'retry', ({ workspaceId }) =>
      service.list(workspaceId),
    ),
    get: operation(automationParams, 'Failed to get automation', 'retry', ({ workspaceId, id }) =>
      service.get(workspaceId, id),
    ),
    create: operation(createParams, 'Failed to create automation', 'final', ({ workspaceId, input }) =>
      service.create(workspaceId, input),
    ),
    update: operation(updateParams, 'Failed to update automation', 'final', ({ workspaceId, id, input }) =>
      service.update(workspaceId, id, input),
    ),
    delete: operation(automationParams, 'Failed to delete automation', 'final', ({ workspaceId, id }) =>
      service.delete(workspaceId, id),
    ),
    run: operation(automationParams, 'Failed to run automation', 'retry', ({ workspaceId, id }) =>
      service.run(workspaceId, id),
    ),
    listRuns: operation(
      runsParams,
      'Failed to list automation runs',
      'retry',
      ({ workspaceId, automationId, limit }) => service.listRuns(workspaceId, automationId, limit),
    ),
  };
}
