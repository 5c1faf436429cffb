/*
 * Loads the signed-in user's profile from the backend, checks its shape and answers the page, with
 * failures turned into an error reply.
 */
import type { ProfileResource } from '@ostral/contract/resources/profile';
import { z } from 'zod';
import { readBackendEnvelope } from '../backend/backend-envelope';
import type { BackendFetch } from '../backend/backend-fetch';
import { answer } from '../ipc/answer';
import type { ResourceHandlers } from '../ipc/handlers';
import { timedBackendCall } from './timed-backend-call';

/**
 * Loose objects let fields not named here through to the page; name and email may be missing or
 * null.
 */
const profile = z.looseObject({
  user: z.looseObject({ name: z.string().nullish(), email: z.string().nullish() }),
});

export function createProfileResource({
  backendFetch,
}: {
  backendFetch: BackendFetch;
}): ResourceHandlers<ProfileResource> {
  return {
    get: () =>
      answer('Failed to load profile', 'unavailable', () =>
        timedBackendCall('profile.get', async () => {
          const response = await backendFetch('/api/v1/profile');
          // Checked before the body is read, so a failed request is reported by its status, not as
          // a malformed profile.
          if (!response.ok) throw new Error(`Profile fetch failed: ${response.status}`);
          return readBackendEnvelope(response, profile);
        }),
      ),
  };
}
