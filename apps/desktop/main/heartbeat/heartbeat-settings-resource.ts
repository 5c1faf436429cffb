/*
 * Answers the get, update and run requests for the heartbeat settings. Reads and writes go
 * straight to the backend, and each record that comes back is passed to the heartbeat service so
 * that its cache follows; the run commands go through the service instead. Failed replies are
 * sorted into a Refusal with its own code or a plain Error, which leaves the general message and
 * code given to answer.
 */
import { fail } from '@ostral/contract/envelope';
import type { HeartbeatSettingsResource } from '@ostral/contract/resources/heartbeat-settings';
import {
  CUSTOM_CRON_NOT_ALLOWED,
  versionedHeartbeatChoicesSchema,
} from '@ostral/core/heartbeat/heartbeat-settings';
import { z } from 'zod';
import { answer } from '../ipc/answer';
import type { ResourceHandlers } from '../ipc/handlers';
import { RETRY, Refusal } from '../ipc/refusal';
import type { HeartbeatService } from './heartbeat-service';
import type { HeartbeatDeps } from './service-context';
import { getHeartbeatSettings, isConflict, putHeartbeatSettings } from './settings/settings-api';

const CONFLICT_MESSAGE =
  'Heartbeat settings were changed on another device. Your view has been refreshed; please reapply your edit.';

const commandSchema = z.discriminatedUnion('action', [
  z.object({ action: z.literal('reset') }),
  z.object({ action: z.literal('reconcileActivation'), workspaceId: z.string().min(1) }),
]);

export function createHeartbeatSettingsResource({
  backendFetch,
  broadcastInvalidation,
  heartbeatService,
}: Pick<HeartbeatDeps, 'backendFetch' | 'broadcastInvalidation'> & {
  heartbeatService: HeartbeatService;
}): ResourceHandlers<HeartbeatSettingsResource> {
  return {
    get: () =>
      answer('Failed to load heartbeat settings', 'unavailable', async () => {
        const reply = await getHeartbeatSettings(backendFetch);
        if (reply.kind === 'http_error') throw new Error(`heartbeat-settings fetch failed: ${reply.status}`);
        if (reply.kind === 'envelope_error') throw new Refusal('internal', reply.error.message, RETRY);
        // The service ignores a record older than its cached one, yet the caller still gets the
        // record exactly as it was read.
        heartbeatService.setCachedSettings(reply.settings);
        return reply.settings;
      }),

    async update(params) {
      // Parsed outside answer: input that does not fit the schema rejects here, before anything is
      // sent.
      const choices = versionedHeartbeatChoicesSchema.parse(params);
      return answer('Failed to save heartbeat settings', 'unavailable', async () => {
        const reply = await putHeartbeatSettings(backendFetch, choices);
        if (reply.kind === 'ok') {
          // Unlike a read, this record was stored by this machine, so it takes the path for writes
          // and not the one for offers.
          heartbeatService.onSettingsUpdated(reply.settings);
          return reply.settings;
        }
        if (reply.kind === 'envelope_error') throw new Refusal('internal', reply.error.message, RETRY);
        if (isConflict(reply)) {
          // The message says that the view has been refreshed, so the invalidation must go out
          // before the refusal.
          broadcastInvalidation('heartbeatSettings');
          throw new Refusal('conflict', CONFLICT_MESSAGE, RETRY);
        }
        if (reply.error?.code === CUSTOM_CRON_NOT_ALLOWED)
          throw new Refusal('input_invalid', reply.error.message);
        throw new Error(`heartbeat-settings put failed: ${reply.status} ${reply.body}`);
      });
    },

    async run(params) {
      // On a mismatch data is undefined, which the check below relies on. An empty workspaceId
      // fails here too, so it never reaches the service.
      const { data: command } = commandSchema.safeParse(params);
      if (!command)
        return fail('input_invalid', `Unrecognised heartbeat settings action: ${String(params.action)}`);
      return command.action === 'reset'
        ? answer('Failed to reset heartbeat', 'retry', () => heartbeatService.reset())
        : answer('Failed to reconcile heartbeat activation', 'retry', async () => {
            // The boolean result is dropped on purpose of the block body: the caller learns only
            // whether the command went through.
            await heartbeatService.reconcileActivationForWorkspace(command.workspaceId);
          });
    },
  };
}
