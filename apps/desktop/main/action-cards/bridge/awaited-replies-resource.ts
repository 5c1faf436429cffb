/*
 * Lists a workspace's reply watchers by asking the backend and checking its answer against a
 * schema. Failures are thrown inside `answer`, which turns the outcome into the page's reply.
 */
import { awaitedReplyWatcher } from '@ostral/action-cards-core/awaited-reply';
import type { AwaitedRepliesResource } from '@ostral/contract/resources/action-cards';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { z } from 'zod';
import { buildUrl } from '../../backend/api-client';
import { readBackendEnvelope } from '../../backend/backend-envelope';
import { dataOrRefusal } from '../../backend/data-or-refusal';
import { answer } from '../../ipc/answer';
import type { ResourceHandlers } from '../../ipc/handlers';

const listParams = z.object({ workspaceId: z.string().min(1) });
const listAnswer = z.object({ watchers: z.array(awaitedReplyWatcher) });

export function createAwaitedRepliesResource({
  backendFetch,
}: {
  backendFetch: BackendFetch;
}): ResourceHandlers<AwaitedRepliesResource> {
  return {
    list: (params) =>
      answer('Failed to load reply watchers', 'unavailable', async () => {
        // The parameters are parsed before the request goes out, so an empty workspace id never
        // reaches the backend.
        const response = await backendFetch(
          buildUrl('/api/v1/action-cards/awaited-replies', {}, listParams.parse(params)),
        );
        // Checked before the body is read, so only a 2xx answer is parsed as an envelope.
        if (!response.ok) throw new Error(`awaited reply list failed: ${response.status}`);
        return dataOrRefusal(await readBackendEnvelope(response, listAnswer)).watchers;
      }),
  };
}
