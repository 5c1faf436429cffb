import { withDeadline } from '@ostral/core/async/with-deadline';
import { MORPH_ROUTING_POLICY, type ModelRoutingMode } from '@ostral/core/models/routing-policy';
import { isOfferedByBackend } from '@ostral/shared/backend/backend-offer';
import { z } from 'zod';
import { jsonRequest } from '../../backend/api-client';
import type { BackendFetch } from '../../backend/backend-fetch';

const routerEnvelope = z.object({
  ok: z.literal(true),
  data: z.object({
    action: z.enum(['route_to_sonnet', 'use_base']),
    difficulty: z.enum(['easy', 'medium', 'hard', 'needs_info']).nullable(),
    reason: z.enum([
      'classified_easy',
      'classified_medium',
      'classified_hard',
      'needs_info',
      'missing_api_key',
      'router_error',
    ]),
  }),
});

export type BackendRouterDecision = z.infer<typeof routerEnvelope>['data'];

/** What a backend without a router answers. One that says beforehand that it has none is not asked: the message waits. */
const WITHOUT_ROUTER: BackendRouterDecision = {
  action: 'use_base',
  difficulty: null,
  reason: 'missing_api_key',
};

/** Gives nothing, and never fails, when the router is slow, unreachable or unintelligible. */
export async function fetchBackendRouterDecision(
  backendFetch: BackendFetch,
  input: string,
  mode: ModelRoutingMode,
): Promise<BackendRouterDecision | undefined> {
  if (!isOfferedByBackend('modelRouting')) return WITHOUT_ROUTER;
  const { requestTimeoutMs } = MORPH_ROUTING_POLICY.desktop;
  const ask = async () => {
    const response = await backendFetch('/api/v1/model-router/select', {
      ...jsonRequest('POST', { input, mode }),
      signal: AbortSignal.timeout(requestTimeoutMs),
    });
    return response.ok ? routerEnvelope.parse(await response.json()).data : undefined;
  };
  // The signal does not reach a token refresh, so the wait has a limit of its own.
  return withDeadline(ask(), requestTimeoutMs).catch(() => undefined);
}
