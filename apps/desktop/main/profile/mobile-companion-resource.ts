/*
 * Reads, updates and disconnects the user's mobile companion through the backend's API. Each
 * operation is wrapped twice: timedBackendCall around the request, and answer around that, which
 * turns a failure into an error reply with the given text and category.
 */
import type { MobileCompanionResource } from '@ostral/contract/resources/mobile-companion';
import { z } from 'zod';
import { createApiClient } from '../backend/api-client';
import type { BackendFetch } from '../backend/backend-fetch';
import { answer } from '../ipc/answer';
import type { ResourceHandlers } from '../ipc/handlers';
import { timedBackendCall } from './timed-backend-call';

/**
 * A missing field and a null one both come out as null, so the transform below has one empty value
 * to test.
 */
const optionalText = z.string().nullable().default(null);
/**
 * Flattens the reply for the page: a claimedAt of null gives connected false, and useCase moves up
 * from user. The user object itself is required.
 */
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
      answer('Failed to load mobile companion status', 'unavailable', () =>
        timedBackendCall('mobileCompanion.get', () => api.get('/api/v1/me', companionStatus)),
      ),
    // The reply's content is not used, so z.unknown() accepts whatever shape it has.
    update: ({ useCase }) =>
      answer('Failed to update persona', 'unavailable', () =>
        timedBackendCall('mobileCompanion.update', () =>
          api.put('/api/v1/me/use-case', z.unknown(), { body: { useCase } }),
        ),
      ),
    delete: () =>
      answer('Failed to disconnect', 'unavailable', () =>
        timedBackendCall('mobileCompanion.delete', () =>
          api.post('/api/v1/me/message-handle/disconnect', z.unknown()),
        ),
      ),
  };
}
