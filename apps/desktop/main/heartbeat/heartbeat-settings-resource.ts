import { fail, type IpcResponse, ok } from '@ostral/contract/envelope';
import type { HeartbeatSettingsResource } from '@ostral/contract/resources/heartbeat-settings';
import {
  CUSTOM_CRON_NOT_ALLOWED,
  versionedHeartbeatChoicesSchema,
} from '@ostral/core/heartbeat/heartbeat-settings';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { failureMessage } from '../ipc/failure-message';
import type { ResourceHandlers } from '../ipc/handlers';
import type { HeartbeatService } from './heartbeat-service';
import type { HeartbeatDeps } from './service-context';
import { getHeartbeatSettings, isConflict, putHeartbeatSettings } from './settings/settings-api';

const CONFLICT_MESSAGE =
  'Heartbeat settings were changed on another device. Your view has been refreshed; please reapply your edit.';

const commandSchema = z.discriminatedUnion('action', [
  z.object({ action: z.literal('reset') }),
  z.object({ action: z.literal('reconcileActivation'), workspaceId: z.string().min(1) }),
]);

async function orUnavailable<Data>(
  fallback: string,
  work: () => Promise<IpcResponse<Data>>,
): Promise<IpcResponse<Data>> {
  try {
    return await work();
  } catch (error) {
    ipcLog.warn(fallback, error);
    return fail('provider_unavailable', failureMessage(error, fallback), { kind: 'retry', backoff: true });
  }
}

export function createHeartbeatSettingsResource({
  backendFetch,
  broadcastInvalidation,
  heartbeatService,
}: Pick<HeartbeatDeps, 'backendFetch' | 'broadcastInvalidation'> & {
  heartbeatService: HeartbeatService;
}): ResourceHandlers<HeartbeatSettingsResource> {
  return {
    get: () =>
      orUnavailable('Failed to load heartbeat settings', async () => {
        const reply = await getHeartbeatSettings(backendFetch);
        if (reply.kind === 'http_error') throw new Error(`heartbeat-settings fetch failed: ${reply.status}`);
        if (reply.kind === 'envelope_error') return fail('internal', reply.error.message, { kind: 'retry' });
        heartbeatService.setCachedSettings(reply.settings);
        return ok(reply.settings);
      }),

    async update(params) {
      const choices = versionedHeartbeatChoicesSchema.parse(params);
      return orUnavailable('Failed to save heartbeat settings', async () => {
        const reply = await putHeartbeatSettings(backendFetch, choices);
        if (reply.kind === 'ok') {
          heartbeatService.onSettingsUpdated(reply.settings);
          return ok(reply.settings);
        }
        if (reply.kind === 'envelope_error') return fail('internal', reply.error.message, { kind: 'retry' });
        if (isConflict(reply)) {
          broadcastInvalidation('heartbeatSettings');
          return fail('conflict', CONFLICT_MESSAGE, { kind: 'retry' });
        }
        if (reply.error?.code === CUSTOM_CRON_NOT_ALLOWED) return fail('input_invalid', reply.error.message);
        throw new Error(`heartbeat-settings put failed: ${reply.status} ${reply.body}`);
      });
    },

    async run(params) {
      const { data: command } = commandSchema.safeParse(params);
      if (!command)
        return fail('input_invalid', `Unrecognised heartbeat settings action: ${String(params.action)}`);
      try {
        if (command.action === 'reset') await heartbeatService.reset();
        else await heartbeatService.reconcileActivationForWorkspace(command.workspaceId);
        return ok();
      } catch (error) {
        const fallback =
          command.action === 'reset'
            ? 'Failed to reset heartbeat'
            : 'Failed to reconcile heartbeat activation';
        ipcLog.warn(fallback, error);
        return fail('internal', failureMessage(error, fallback), { kind: 'retry' });
      }
    },
  };
}
