/*
 * Drives the messaging cards of several platforms through the real card service, with stubbed
 * vendor tools in place of the platforms. `start` connects one app and returns the fixture with
 * two helpers, `create` for raw results and `becomes` for state that arrives later. The first
 * tables cover sending and refusing; the later tests follow a card's context as accounts,
 * destinations, threads and slow or failing reads change under it.
 */
import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startActionCards } from '../../action-cards.fixture';

const chat = (chatId: string) => ({ mode: 'existing_chat', chatId });
/**
 * `people('U1', 'U2')` gives two recipients with ids and no display names, so any name on a card
 * must come from a tool.
 */
const people = (...ids: string[]) => ({ mode: 'new_conversation', recipients: ids.map((id) => ({ id })) });

/**
 * The app's name is the part of the kind before the first underscore: `linkedin_invite` connects
 * `linkedin`. Passing several addresses connects accounts that can be told apart by their own
 * address.
 */
async function start(
  kind: string,
  tools: Record<string, (args: Record<string, unknown>) => unknown>,
  addresses?: string[],
) {
  const cards = await startActionCards();
  const app = await cards.connect(kind.replace(/_.*/, ''), { tools }, addresses);
  return {
    ...cards,
    app,
    // Hands back the service's result untouched, so that a test can look at a refusal as well as
    // at a created card.
    create: (destination: unknown) =>
      cards.service.create({
        workspaceId: cards.workspaceId,
        sessionId: 's',
        kind,
        agentParams: { destination, message: 'Hi' },
      }),
    // Context is read after the card exists, so the card is fetched again until it matches.
    // `toMatchObject` ignores extra fields, but arrays must agree in length.
    becomes: (card: ActionCard, expected: object) =>
      vi.waitFor(async () => expect(await cards.reread(card)).toMatchObject(expected), { timeout: 60_000 }),
  };
}

test.each([
  ['whatsapp_send', chat('c1'), 'whatsapp_send_message', { chat_id: 'c1', text: 'Hi' }],
  [
    'whatsapp_send',
    people('+15550100123'),
    'whatsapp_start_chat',
    { attendees_ids: ['15550100123@s.whatsapp.net'], text: 'Hi' },
  ],
  ['telegram_send', people('7'), 'telegram_start_chat', { attendees_ids: ['7'], text: 'Hi' }],
  ['instagram_send', chat('c1'), 'instagram_send_message', { chat_id: 'c1', text: 'Hi' }],
  ['linkedin_send', people('ACoBo'), 'linkedin_start_chat', { attendees_ids: ['ACoBo'], text: 'Hi' }],
  ['linkedin_invite', people('ACoBo'), 'linkedin_send_invitation', { provider_id: 'ACoBo', message: 'Hi' }],
  ['twitter_send', chat('1-2'), 'twitter_send_dm', { dm_conversation_id: '1-2', text: 'Hi' }],
  ['twitter_send', people('42'), 'twitter_start_dm', { participant_id: '42', text: 'Hi' }],
  ['slack_send', people('#general'), 'slack_send_message', { channel: '#general', text: 'Hi' }],
  ['slack_send', people('U1', 'U2'), 'slack_send_message', { user_ids: ['U1', 'U2'], text: 'Hi' }],
])('%s to %j reaches %s once', async (kind, destination, tool, args) => {
  // The Twitter lookup is stubbed for every row because a new Twitter conversation checks its
  // recipient first. Its empty answer gives no name and leaves the id as it was.
  const cards = await start(kind, { [tool]: () => ({}), twitter_get_user_by_id: () => ({}) });
  const card = await cards.draft(kind, { destination, message: 'Hi' });
  expect(await cards.run(card, { action: 'send', params: card.params })).toMatchObject({
    data: { outcome: 'executed' },
  });
  // Comparing the whole list of calls proves both the arguments and that the tool ran only once.
  expect(cards.app.argsOf(tool)).toEqual([args]);
});

test.each([
  ['whatsapp_send', chat('+15550100123'), 'looks like a phone number'],
  ['telegram_send', chat('@bo'), 'Telegram public username'],
  ['instagram_send', chat('https://instagram.com/bo'), 'instagram.com URL'],
  ['linkedin_send', people('bo', 'ACoCy', 'di'), 'recipients "bo", "di" to a provider_id'],
  ['linkedin_send', people('far'), 'DM to Far Away — not a 1st-degree'],
  ['twitter_send', people('42'), 'Twitter did not recognize id "42"'],
  ['slack_send', people('general', 'U1'), 'cannot join a new group DM'],
])('%s refuses %j', async (kind, destination, reason) => {
  // Resolves to a well-formed provider id, so this recipient gets past the id check and is refused
  // for the distance alone. The refusal can then use the name from the profile.
  const far = {
    provider_id: 'ACoFar',
    first_name: 'Far',
    last_name: 'Away',
    network_distance: 'SECOND_DEGREE',
  };
  const cards = await start(kind, {
    linkedin_get_profile: ({ identifier }) => (identifier === 'far' ? far : {}),
  });
  expect(await cards.create(destination)).toMatchObject({
    error: { reason: expect.stringContaining(reason) },
  });
});

test("a WhatsApp card to a number finds the chat with just that number, and tells the user's messages from the other's", async () => {
  const cards = await start(
    'whatsapp_send',
    {
      // Two chats share one attendee and differ in `type`, with type 1 listed first. Taking the
      // first match would therefore open `type-1`, while the reads checked at the end must go to
      // `type-0`.
      whatsapp_list_chats: () => ({
        items: [1, 0].map((type) => ({
          id: `type-${type}`,
          type,
          attendee_public_identifier: '15550100123@s.whatsapp.net',
        })),
      }),
      // The stub lists the user's message before the other's, and the card is expected to show
      // them in reverse, without the hidden one. The first sender's digits equal those of the
      // first account's address, `+1 555-010-9999`, despite the different punctuation.
      whatsapp_get_messages: () => ({
        items: [
          { sender_id: '15550109999@s.whatsapp.net', text: 'Mine' },
          { sender_id: 'x', text: 'Hidden', hidden: true },
          { sender_id: '15550100123@s.whatsapp.net', text: 'Theirs' },
        ],
        chat: { name: 'Bo' },
      }),
    },
    ['+1 555-010-9999', '+1 555-010-8888'],
  );
  const draft = (number: string) =>
    cards.draft('whatsapp_send', { destination: people(number) }, { accountSlug: 'whatsapp' });
  const card = await draft('+15550100123');
  await cards.becomes(card, {
    context: { messages: [{ body: 'Theirs' }, { body: 'Mine', fromSelf: true }], conversationLabel: 'Bo' },
  });
  // The second account has the number ending in 8888, so the message from the number ending in
  // 9999 no longer counts as the user's own.
  await cards.revise(card, { accountSlug: 'whatsapp-2' });
  const isMine = async () => JSON.stringify((await cards.reread(card))?.context).includes('fromSelf');
  await expect.poll(() => isMine()).toBe(false);
  // This number is the tail of the listed attendee's `15550100123` but not equal to it. A loose
  // match on the ending would show Bo's messages here.
  await cards.becomes(await draft('5550100123'), {
    context: { messages: [], conversationLabel: null },
    presentation: { title: '+5550100123' },
  });
  // One read belongs to the draft and one to the account switch. The card with the shorter number
  // adds none, since no chat was found for it.
  const read = { chat_id: 'type-0', limit: 5 };
  expect(cards.app.argsOf('whatsapp_get_messages')).toEqual([read, read]);
});

test.each([
  ['whatsapp_send', { destination: chat('c1') }, 'whatsapp_get_messages'],
  ['slack_send', { destination: chat('C1'), threadTs: '1' }, 'slack_get_conversation'],
])(
  'a %s card shows what was written and who has joined since its draft, and keeps it while nothing can be read',
  async (kind, params, tool) => {
    // The stub reads these variables at each call, so changing them later alters what the next
    // refresh sees.
    const written = ['Where is my kettle?'];
    let name = 'Bo';
    let isDown = false;
    const cards = await start(kind, {
      [tool]() {
        if (isDown) throw new Error('Down');
        // One stub serves both services: `messages` runs from oldest to newest for Slack, and
        // `items` is the same list reversed for WhatsApp.
        const messages = written.map((body, index) => ({ ts: String(index + 1), body, sender_name: 'Bo' }));
        return { messages, items: messages.toReversed(), conversationLabel: name, chat: { name } };
      },
    });
    const card = await cards.draft(kind, { ...params, message: 'On its way.' });
    await cards.becomes(card, { context: { messages: [{ body: 'Where is my kettle?' }] } });

    written.push('Please cancel it');
    const refreshed = async () => {
      await cards.service.refreshThread(card);
      return JSON.stringify((await cards.reread(card))?.context);
    };
    expect(await refreshed()).toContain('Please cancel it');
    name = 'Bo, Cy';
    expect(await refreshed()).toContain('Bo, Cy');
    // From here each read throws, so what the last check finds must have been kept from earlier
    // refreshes.
    isDown = true;
    // The pattern needs both the late message and the new name, in that order, so losing either
    // one fails the test.
    expect(await refreshed()).toMatch(/Please cancel it.*Bo, Cy/);
  },
);

test('a card still shows its conversation where the first answer got lost with the line', async () => {
  let reads = 0;
  const cards = await start('slack_send', {
    // The first read gets a promise that never settles, which stands for a lost answer. Only a
    // second attempt can supply the label.
    slack_get_conversation: () => (++reads === 1 ? new Promise(() => {}) : { conversationLabel: '#launch' }),
  });
  // Only the timeout functions are faked, which lets the test skip the wait without touching the
  // other clocks. Restoring them is registered at once, so a failed assertion cannot leave fake
  // timers to later tests.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const card = await cards.draft('slack_send', { destination: chat('C1') });
  // The first read must have started before the clock is moved, or the jump would not apply to its
  // wait.
  await vi.waitFor(() => expect(reads).toBe(1), 5000);
  vi.advanceTimersByTime(60_000);
  await vi.waitFor(() => expect(reads).toBe(2), 5000);
  // Real timers return before `becomes`, whose polling is meant to run on real time.
  vi.useRealTimers();
  await cards.becomes(card, { context: { conversationLabel: '#launch' } });
});

test('those who wrote last do not pass for the name of a chat, and a name that the service gave is told apart', async () => {
  const cards = await start('telegram_send', {
    // Bo appears twice, yet the expected title is "Bo, Cy": senders are listed once each. The
    // label stays null because the service named no chat.
    telegram_get_messages: () => ({
      items: ['Bo', 'Cy', 'Bo'].map((sender_name) => ({ sender_name, text: 'Hi' })),
    }),
    // The id comes back as a number, while the card asked for the string `7`. The name must still
    // be filed under that id.
    telegram_get_user: () => ({ provider_id: 7, name: 'Di' }),
  });
  await cards.becomes(await cards.draft('telegram_send', { destination: chat('c1') }), {
    context: { conversationLabel: null },
    presentation: { title: 'Bo, Cy' },
  });
  await cards.becomes(await cards.draft('telegram_send', { destination: people('7') }), {
    context: { recipientNames: { 7: 'Di' } },
  });
  // Found as a phone number, but sent to as an id.
  expect(await cards.create(people('4512345678'))).toMatchObject({
    value: { presentation: { title: 'New message' } },
  });
});

test.each([
  ['telegram_send', { telegram_get_user: () => ({ name: 'Di' }) }],
  ['instagram_send', { instagram_get_user: () => ({ name: 'Di' }) }],
  ['linkedin_invite', { linkedin_get_profile: () => ({ first_name: 'Di' }) }],
])('a %s card shows whose id the agent has mixed up, also after a change', async (kind, tools) => {
  const cards = await start(kind, tools);
  // The agent claims the name Bo for the id, and the stubs answer Di. The card has to show the
  // answer, not the claim.
  const to = (id: string) => ({ mode: 'new_conversation', recipients: [{ id, displayName: 'Bo' }] });
  const card = await cards.draft(kind, { destination: to('ACo7') });
  await cards.becomes(card, { context: { recipientNames: { ACo7: 'Di' } } });
  // A second id makes the check meaningful, because a name left over from `ACo7` would not appear
  // under `ACo8`.
  await cards.revise(card, { params: { destination: to('ACo8') } });
  await cards.becomes(card, {
    context: { recipientNames: { ACo8: 'Di' } },
    presentation: { targetLabel: 'Di' },
  });
});

test('a Slack reply shows its older thread, and loses thread, messages and name with a new destination', async () => {
  const message = (ts: number) => ({ ts: String(ts), body: `at ${ts}` });
  const cards = await start('slack_send', {
    // A call with `thread_ts` returns that thread's first message and a reply at 2; a call without
    // it returns the channel's latest messages, newest first.
    slack_get_conversation: ({ thread_ts }) =>
      thread_ts
        ? { messages: [Number(thread_ts), 2].map(message), totalReplyCount: 4 }
        : { messages: [9, 8].map(message), conversationLabel: '#launch' },
  });
  const card = await cards.draft('slack_send', { destination: chat('C1'), threadTs: '1' });
  // Message 1 is older than the channel page of 9 and 8, so it has to be added from the thread
  // read. The reply at 2 is nested under it, not listed beside it.
  await cards.becomes(card, {
    presentation: { title: '#launch' },
    context: {
      messages: [{ replyCount: 4, threadReplies: [{ body: 'at 2' }] }, { body: 'at 8' }, { body: 'at 9' }],
    },
  });

  const revise = (params: Record<string, unknown>) => cards.revise(card, { params });
  // Message 8 is in both the channel page and the thread read, but must appear once, with the
  // reply attached. Two entries remain: 8 and 9.
  await revise({ threadTs: '8', destination: chat('C1') });
  await cards.becomes(card, {
    params: { threadTs: '8' },
    context: { messages: [{ threadReplies: [{ body: 'at 2' }] }, { body: 'at 9' }] },
  });

  // A thread belongs to its channel, so a move to a person must remove `threadTs` from the
  // parameters as well as clear the messages and the title.
  await cards.run(card, { action: 'edit', field: 'destination', value: people('U1') });
  await cards.becomes(card, { presentation: { title: 'New message' }, context: { messages: [] } });
  expect((await cards.reread(card))?.params).not.toHaveProperty('threadTs');
});

test("a card's conversation is named by the service, and lasts as long as its destination", async () => {
  // Two promises are held open by hand: `slow` delays the read for C2, and `sent` keeps the send
  // unfinished while the card is examined.
  const slow = Promise.withResolvers<void>();
  const sent = Promise.withResolvers<void>();
  const cards = await start('slack_send', {
    slack_send_message: () => sent.promise,
    async slack_get_conversation({ channel_id }) {
      if (channel_id === 'C2') await slow.promise;
      return { conversationLabel: `#${channel_id}` };
    },
  });
  const card = await cards.draft('slack_send', { destination: { ...chat('C1'), label: 'Bo' } });
  await cards.becomes(card, { context: { conversationLabel: '#C1' } });

  const moveTo = (id: string) => cards.revise(card, { params: { destination: chat(id) } });
  // The title falls back at once, while the C2 read still hangs, so the old `#C1` is not shown for
  // the new destination.
  expect(await moveTo('C2')).toMatchObject({ value: { presentation: { title: 'New message' } } });
  await moveTo('C3');
  await cards.becomes(card, { context: { conversationLabel: '#C3' } });
  // The C2 answer is released only after C3 has its label. The later check for `#C3` would fail if
  // the late answer overwrote it.
  slow.resolve();

  // Not awaited yet, since the tool waits on `sent`. That holds the card in `executing`, where the
  // move to C4 must be refused and leave the context alone.
  const send = cards.run(card, { action: 'send' });
  await cards.becomes(card, { status: 'executing' });
  expect(await moveTo('C4')).toMatchObject({ ok: false });
  expect(await cards.reread(card)).toMatchObject({ context: { conversationLabel: '#C3' } });
  sent.resolve();
  await send;
});
