/*
 * Checks how a Slack account is picked for an existing channel from the known channel owners and
 * the agent's hint. A stub resolver serves four accounts from one table, and each case expects
 * either a chosen account or a particular error.
 */
import type { AccountResolver } from '@ostral/action-cards-core/accounts';
import { existingChatDestination } from '@ostral/action-cards-core/params/messaging-destination';
import { expect, test } from 'vitest';
import { resolveSlackAccountForDestination } from './slack-routing';

/**
 * CBOTH has two owners, which makes it ambiguous. The account without channels stands for a
 * workspace whose channels are not known, so it cannot be said to lack one.
 */
const CHANNELS = { a: ['CA', 'CBOTH'], b: ['CBOTH'], c: ['CC'], unindexed: [] };
const all = Object.entries<string[]>(CHANNELS).map(([slug, channels]) => ({
  slug,
  channels,
  kind: 'slack',
  displayName: slug,
  selfIdentities: [],
  signature: null,
  isConnected: true,
}));
const accounts: AccountResolver = {
  list: async () => all,
  has: async () => true,
  get: async () => null,
  matchSender: async () => null,
  channelOwners: async (_kind, id) => ({
    owners: all.filter(({ channels }) => channels.includes(id)),
    indexedAccounts: all.filter(({ channels }) => channels.length > 0),
  }),
};

// CNONE and by-name both have no owner, yet only the first is an error: it has the form of an id,
// while a name falls back to the hint.
test.each([
  ['CA', 'b', { value: { account: { slug: 'a' }, resolutionReason: 'channel_match' } }],
  ['CBOTH', null, { error: { candidates: ['a', 'b'] } }],
  ['CBOTH', 'c', { error: { candidates: ['a', 'b'] } }],
  ['CBOTH', 'unindexed', { value: { account: { slug: 'unindexed' } } }],
  ['CBOTH', 'nobody', { error: { kind: 'unknown_slug' } }],
  ['CNONE', 'a', { error: { reason: expect.stringContaining('(searched: a, b, c)') } }],
  ['by-name', 'a', { value: { account: { slug: 'a' } } }],
])('routes %s with the hint %s', async (channel, hint, expected) => {
  expect(
    await resolveSlackAccountForDestination(accounts, existingChatDestination(channel), hint),
  ).toMatchObject(expected);
});
