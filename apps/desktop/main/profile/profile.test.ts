/*
 * Exercises both account resources, first against a signed-in test account and then with a fetch
 * that answers like a broken gateway. Failures are expected as error replies, not as rejected
 * promises.
 */
import { expect, test } from 'vitest';
import { startSignedInAccount } from '../auth/account.fixture';
import { createMobileCompanionResource } from './mobile-companion-resource';
import { createProfileResource } from './profile-resource';

/**
 * The handlers take the sender's window id in the same object as their parameters, hence the
 * spread in the update below.
 */
const sender = { __windowWebContentsId: 1 };

test('the backend keeps the persona, pairs no phone, and wants a sign-in', async () => {
  const account = await startSignedInAccount();
  const companion = createMobileCompanionResource(account);
  const profile = createProfileResource(account);
  await companion.update({ ...sender, useCase: 'consultant' });
  // Reads back what the update stored; with no phone claimed, connected is false.
  expect(await companion.get(sender)).toMatchObject({
    data: { connected: false, claimCode: null, useCase: 'consultant' },
  });
  // This backend refuses to disconnect, and its explanation must reach the page.
  expect(await companion.delete(sender)).toMatchObject({
    error: { message: expect.stringContaining('hosted service') },
  });
  expect(await profile.get(sender)).toMatchObject({ data: { user: { name: 'Ada Lovelace' } } });

  // The same resource object is asked again, so the sign-in has to be checked per request.
  await account.authProvider.logout();
  expect(await profile.get(sender)).toMatchObject({
    error: { category: 'provider_unavailable', message: 'Managed authentication required' },
  });
});

test("a gateway's error page is a failure that can be retried", async () => {
  const companion = createMobileCompanionResource({
    // The body is not JSON, so the message must come from the status and not from a parse error.
    backendFetch: async () => new Response('<html>', { status: 502 }),
  });
  expect(await companion.get(sender)).toMatchObject({
    error: { message: 'HTTP 502: non-JSON response', recovery: { kind: 'retry' } },
  });
});
