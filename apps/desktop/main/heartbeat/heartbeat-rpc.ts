/*
 * Lets a caller ask for a heartbeat run of one workspace at once. The reply says only that the run
 * was requested, not how it ended.
 */
import { fail, ok } from '@ostral/contract/envelope';
import type { HeartbeatRpc } from '@ostral/contract/rpc/heartbeat';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import type { Handlers } from '../ipc/handlers';
import type { HeartbeatService } from './heartbeat-service';

const runParams = z.object({ workspaceId: z.string().min(1) });

export function createHeartbeatRpcs({
  heartbeatService,
}: {
  heartbeatService: HeartbeatService;
}): Handlers<HeartbeatRpc> {
  return {
    'heartbeat.run': async (params) => {
      const { data } = runParams.safeParse(params);
      if (!data) return fail('input_invalid', 'workspaceId is required');
      // Not awaited, since a run can last for minutes. The catch is needed because nobody else
      // would handle a rejection.
      heartbeatService
        .requestImmediateHeartbeatRun([data.workspaceId])
        .catch((error) => ipcLog.warn('The requested heartbeat run failed', error));
      return ok({ queued: true });
    },
  };
}
