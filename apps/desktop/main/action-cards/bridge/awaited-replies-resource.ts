import { awaitedReplyWatcher } from '@ostral/action-cards-core/awaited-reply';
import { fail, ok } from '@ostral/contract/envelope';
import type { AwaitedRepliesResource } from '@ostral/contract/resources/action-cards';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { buildUrl } from '../../backend/api-client';
import { readBackendEnvelope } from '../../backend/backend-envelope';
import { failureMessage } from '../../ipc/failure-message';
import type { ResourceHandlers } from '../../ipc/handlers';

const listParams = z.object({ workspaceId: z.string().min(1) });
const listAnswer = z.object({ watchers: z.array(awaitedReplyWatcher) });

export function createAwaitedRepliesResource({
  backendFetch,
}: {
  backendFetch: BackendFetch;
}): ResourceHandlers<AwaitedRepliesResource> {
  return {
    async list(params) {
      try {
        const response = await backendFetch(
          buildUrl('/api/v1/action-cards/awaited-replies', {}, listParams.parse(params)),
        );
        if (!response.ok) throw new Error(`awaited reply list failed: ${response.status}`);
        const envelope = await readBackendEnvelope(response, listAnswer);
        return envelope.ok
          ? ok(envelope.data.watchers)
          : fail('internal', envelope.error.message, { kind: 'retry' });
      } catch (error) {
        ipcLog.warn('awaitedReplies.list failed', error);
        return fail('provider_unavailable', failureMessage(error, 'Failed to load reply watchers'), {
          kind: 'retry',
          backoff: true,
        });
      }
    },
  };
}
