/*
 * Creates referrals, tasks, action cards and review items on the backend, so that a test starts
 * from known data. `seed` goes to the backend's test endpoints, while `callAsUser` goes to
 * ordinary API paths through `backendFetch`. Parameters are parsed before a request is made.
 * Handlers that touch tasks, cards or review items pass the answer through `changed`, which
 * broadcasts the stale resources and wraps the data.
 */
import { manifestForKind } from '@ostral/action-cards-core/manifest';
import { ok } from '@ostral/contract/envelope';
import type { TestSeedingRpc } from '@ostral/contract/rpc/test-control';
import { TASK_STATUS_VALUES } from '@ostral/core/tasks/task';
import { ActionCardId } from '@ostral/ids/kinds';
import { z } from 'zod';
import { jsonRequest } from '../backend/api-client';
import type { Handlers } from '../ipc/handlers';
import type { TestControlDeps } from './test-control-deps';
import { callTestEndpoint, readTestAnswer } from './test-endpoint';

/**
 * Both ends count: `upTo(160)` takes 1 to 160 characters. An optional field may therefore be left
 * out but not sent empty.
 */
const upTo = (length: number) => z.string().min(1).max(length);

const referralParams = z.object({
  invitees: z.array(z.object({ email: z.email(), status: z.enum(['pending', 'redeemed']) })),
});
const taskParams = z.object({
  workspaceId: z.guid(),
  title: upTo(160),
  description: upTo(12_000).optional(),
  rationale: upTo(2000).optional(),
  goalReady: z.boolean().optional(),
  sourceSlug: upTo(100).optional(),
  sourceLabel: upTo(255).optional(),
  heartbeatSessionId: upTo(128).optional(),
  status: z.enum(TASK_STATUS_VALUES).optional(),
  sessionId: upTo(128).optional(),
});
const attachParams = z.object({ taskId: z.guid(), sessionId: upTo(128) });
const cardParams = z.object({
  workspaceId: z.guid(),
  sessionId: upTo(128),
  kind: upTo(64),
  params: z.record(z.string(), z.unknown()),
  accountSlug: upTo(64).optional(),
});
const reviewItemParams = z.object({
  workspaceId: z.guid(),
  title: upTo(160),
  body: upTo(12_000),
  sourceId: z.guid().optional(),
});

/**
 * Every field may be missing, so `{}` parses too. The shape alone does not say whether a request
 * succeeded.
 */
const answer = z.object({
  ok: z.boolean().optional(),
  data: z.unknown().optional(),
  error: z.object({ message: z.string().optional() }).optional(),
});
const seededCard = z.object({ id: z.string() });

export function createSeedingControls(deps: TestControlDeps): Handlers<TestSeedingRpc> {
  const { backend, backendFetch, broadcastInvalidation } = deps;

  async function seed(endpoint: `test-${string}`, body?: object): Promise<unknown> {
    return answer.parse(await callTestEndpoint(backend.backendUrl, endpoint, body)).data;
  }

  // For endpoints that report failure inside the body. `what` names the request in error messages.
  async function callAsUser(what: string, path: string, request: RequestInit): Promise<unknown> {
    const reply = answer.parse(await readTestAnswer(await backendFetch(path, request), what));
    // A missing `ok` counts as a failure, just like false. Without a message from the backend the
    // error reads, for instance, 'review item seed failed'.
    if (!reply.ok) throw new Error(reply.error?.message ?? `${what} failed`);
    return reply.data;
  }

  // Callers await the request while building the first argument, so nothing is broadcast if the
  // backend call throws.
  function changed<Data>(data: Data, ...resources: string[]) {
    for (const resource of resources) broadcastInvalidation(resource);
    return ok(data);
  }

  // Serves two methods below, which therefore take the same parameters and invalidate the same
  // resources.
  const seedTask = async (params: unknown) =>
    changed(await seed('test-seed-task', taskParams.parse(params)), 'integrations', 'tasks');

  return {
    'testControl.seedReferrals': async (params) =>
      ok(await seed('test-seed-referrals', referralParams.parse(params))),
    'testControl.clearCurrentReferral': async () => ok(await seed('test-clear-current-referral')),
    'testControl.seedTask': seedTask,
    'testControl.seedActionItem': seedTask,
    'testControl.attachTaskSession': async (params) => {
      const { taskId, sessionId } = attachParams.parse(params);
      const path = `/api/v1/tasks/${encodeURIComponent(taskId)}/runtime`;
      // Attaching a session also moves the task to `in_progress`; the caller cannot choose another
      // status.
      const request = jsonRequest('PATCH', { status: 'in_progress', sessionId });
      return changed(await callAsUser('task runtime patch', path, request), 'tasks');
    },
    'testControl.seedActionCard': async (params) => {
      const card = cardParams.parse(params);
      // Checked here, so an unknown kind fails before any request is sent.
      if (!manifestForKind(card.kind)) throw new Error(`Unknown action card kind: ${card.kind}`);
      // The answer must hold a string id. It is converted to an `ActionCardId` before it goes back
      // to the caller.
      const { id } = seededCard.parse(await seed('test-seed-action-card', card));
      return changed({ id: ActionCardId.fromUuid(id) }, 'actionCards');
    },
    'testControl.seedReviewItem': async (params) => {
      const request = jsonRequest('POST', reviewItemParams.parse(params));
      return changed(await callAsUser('review item seed', '/api/v1/review-items', request), 'reviewItems');
    },
    'testControl.getAltReferralCode': async () => ok(await seed('test-create-alt-referral')),
  };
}
