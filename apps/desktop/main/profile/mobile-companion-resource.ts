import type { MobileCompanionResource } from '@ostral/contract/resources/mobile-companion';
import { z } from 'zod';
import { createApiClient } from '../backend/api-client';
import type { BackendFetch } from '../backend/backend-fetch';
import type { ResourceHandlers } from '../ipc/handlers';
import { answerFromBackend } from './answer-from-backend';

const optionalText = z.string().nullable().default(null);
const companionStatus = z
  .object({
    handle: optionalText,
    claimCode: optionalText,
    smsLinePhoneNumber: optionalText,
    claimedAt: optionalText,
    user: z.object({ useCase: optionalText }),
  })
  .transform(({ user, ...account }) => ({
    connected: account.claimedAt !== null,
    ...account,
    useCase: user.useCase,
  }));

export function createMobileCompanionResource({
  backendFetch,
}: {
  backendFetch: BackendFetch;
}): ResourceHandlers<MobileCompanionResource> {
  const api = createApiClient(backendFetch);
  return {
    get: () =>
      answerFromBackend(
        {
          name: 'mobileCompanion.get',
          action: 'load status',
          fallback: 'Failed to load mobile companion status',
        },
        () => api.get('/api/v1/me', companionStatus),
      ),
    update: ({ useCase }) =>
      answerFromBackend(
        { name: 'mobileCompanion.update', action: 'update use case', fallback: 'Failed to update persona' },
        () => api.put('/api/v1/me/use-case', z.unknown(), { body: { useCase } }),
      ),
    delete: () =>
      answerFromBackend(
        { name: 'mobileCompanion.delete', action: 'disconnect', fallback: 'Failed to disconnect' },
        () => api.post('/api/v1/me/message-handle/disconnect', z.unknown()),
      ),
  };
}
