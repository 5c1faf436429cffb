import { fail, type IpcResponse, ok } from '@ostral/contract/envelope';
import type { AutomationsResource } from '@ostral/contract/resources/automations';
import { parseOrExplain } from '@ostral/core/automations/automation-input';
import { z } from 'zod';
import { failureMessage } from '../ipc/failure-message';
import type { ResourceHandlers } from '../ipc/handlers';
import type { AutomationService } from './automation-service';

const nonEmpty = z.string().min(1);
const workspaceParams = z.object({ workspaceId: nonEmpty });
const automationParams = workspaceParams.extend({ id: nonEmpty });
// The store validates the input.
const createParams = workspaceParams.extend({ input: z.unknown() });
const updateParams = automationParams.extend({ input: z.unknown() });
const runsParams = workspaceParams.extend({ automationId: nonEmpty, limit: z.int().positive().optional() });

function operation<Schema extends z.ZodType, Data>(
  schema: Schema,
  fallback: string,
  recovery: 'retry' | 'terminal',
  perform: (params: z.output<Schema>) => Data | Promise<Data>,
) {
  return async (params: unknown): Promise<IpcResponse<Data>> => {
    try {
      return ok(await perform(parseOrExplain(schema, params)));
    } catch (error) {
      return fail('internal', failureMessage(error, fallback), { kind: recovery });
    }
  };
}

export function createAutomationsHandler(service: AutomationService): ResourceHandlers<AutomationsResource> {
  return {
    list: operation(workspaceParams, 'Failed to list automations', 'retry', ({ workspaceId }) =>
      service.list(workspaceId),
    ),
    get: operation(automationParams, 'Failed to get automation', 'retry', ({ workspaceId, id }) =>
      service.get(workspaceId, id),
    ),
    create: operation(createParams, 'Failed to create automation', 'terminal', ({ workspaceId, input }) =>
      service.create(workspaceId, input),
    ),
    update: operation(updateParams, 'Failed to update automation', 'terminal', ({ workspaceId, id, input }) =>
      service.update(workspaceId, id, input),
    ),
    delete: operation(automationParams, 'Failed to delete automation', 'terminal', ({ workspaceId, id }) =>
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
