import { expect, test } from 'vitest';
import { startSignedInAccount } from '../auth/account.fixture';
import { createReferralRpcs } from './referrals-rpc';

test('a referral code is kept until it is replaced by a valid or a new one', async () => {
  const rpcs = createReferralRpcs(await startSignedInAccount());
  const first = await rpcs['referrals.getCode']({});
  expect(await rpcs['referrals.updateCode']({ code: 'a b!' })).toMatchObject({
    error: { category: 'input_invalid', message: 'Use 4 to 32 letters, digits or hyphens.' },
  });
  expect(await rpcs['referrals.getCode']({})).toEqual(first);
  await rpcs['referrals.updateCode']({ code: 'ada-l' });
  expect(await rpcs['referrals.getCode']({})).toMatchObject({ data: { code: 'ada-l' } });
  expect(await rpcs['referrals.updateCode']({})).toMatchObject({
    data: { code: expect.stringMatching(/^[0-9a-f]{8}$/) },
  });
  expect(await rpcs['referrals.getInvites']({})).toEqual({ ok: true, data: { invites: [] } });
});
