/*
 * Lets a test drive what normally happens by itself in a running app: automation ticks, session
 * runtime states, task input requests, the Chrome bootstrap and the heartbeat. Each handler parses
 * its parameters, hands the work to a service or helper, and wraps the result in an `ok` envelope.
 */
import { ok } from '@ostral/contract/envelope';
import { RUNTIME_SEED_KINDS, type TestRuntimeRpc } from '@ostral/contract/rpc/test-control';
import { z } from 'zod';
import { broadcast } from '../ipc/broadcast';
import type { Handlers } from '../ipc/handlers';
import { exerciseChromeBootstrapForTest } from '../smoke/chrome-bootstrap-exercise';
import { seedRuntimeStateForTest } from './runtime-seeds';
import type { TestControlDeps } from './test-control-deps';

const text = z.string().min(1);
/**
 * A `now` without a zone is refused, so the moment never depends on the machine's own zone.
 */
const tickParams = z.object({
  now: z.iso.datetime({ offset: true }).optional(),
  workspaceId: text.optional(),
});
const seedParams = z.object({ sessionId: text, kind: z.enum(RUNTIME_SEED_KINDS) });
const taskInputParams = z.object({ sessionId: text, taskId: text, message: text.max(4000) });
const chromeParams = z.object({ workspaceId: text });
const heartbeatParams = z.object({ state: z.enum(['idle', 'running']), workspaceId: text.optional() });

export function createRuntimeControls(deps: TestControlDeps): Handlers<TestRuntimeRpc> {
  const { automationService, chromeBroker, sessionManager } = deps;
  return {
    'testControl.tickAutomations': async (params) => {
      const { now, workspaceId } = tickParams.parse(params);
      // The reply is in UTC whatever offset came in: 09:00+02:00 is reported as 07:00Z. Without
      // `now` the tick uses the current time.
      const time = now ? new Date(now) : new Date();
      await automationService.tick(time.getTime(), workspaceId);
      return ok({ tickedAt: time.toISOString(), workspaceId: workspaceId ?? null });
    },
    'testControl.seedSessionRuntime': async (params) => {
      const { sessionId, kind } = seedParams.parse(params);
      return ok(seedRuntimeStateForTest(sessionManager.context, sessionId, kind));
    },
    'testControl.seedTaskInputRequest': async (params) => {
      const result = sessionManager.upsertTaskInputRequest(taskInputParams.parse(params));
      // The session manager reports failure as a value. Throwing it lets the guard around the
      // handlers turn it into a failed envelope like any other error.
      if (!result.ok) throw new Error(result.message);
      return ok({ requestId: result.requestId });
    },
    'testControl.exerciseChromeBootstrap': async (params) => {
      // Every workspace shares the one managed browser, so which one is named makes no difference.
      chromeParams.parse(params);
      return ok(await exerciseChromeBootstrapForTest(chromeBroker));
    },
    'testControl.setHeartbeatState': async (params) => {
      const { state, workspaceId = '__test__' } = heartbeatParams.parse(params);
      // The message lists the running workspaces, so idle is sent as an empty list and the
      // workspace id then plays no part.
      broadcast('HEARTBEAT_STATE', { runningWorkspaceIds: state === 'running' ? [workspaceId] : [] });
      return ok({ state });
    },
  };
}
