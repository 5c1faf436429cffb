/*
 * Runs cards for Gmail, Outlook, Google Calendar and phone calls from draft to send against faked
 * tools or a loopback server. The fakes record their arguments, so the tests compare what a card
 * shows with what really went to the service. Threads, recipients and aliases may arrive after a
 * draft has returned, which is why many checks poll the card again. Several tests hold such an
 * answer back, or let it fail first, to pin what a card does in the meantime.
 */
import { saveConfig } from '@ostral/shared/config/config-file';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { expect, onTestFinished, test, vi } from 'vitest';
import { NEW_MAIL, REPLY, startActionCards } from '../action-cards.fixture';

/**
 * Replaces the one second that vi.waitFor and expect.poll allow by default, for details that load
 * in the background.
 */
const WAIT = { timeout: 60_000 };

test('a Gmail reply gets its thread, its Cc and its signature, and loses the first two with the thread', async () => {
  const cards = await startActionCards();
  const app = {
    tools: {
      gmail_get_send_as_info: () => ({
        'ada@example.com': { isDefault: true, displayName: 'Ada', html: '<b>Ada</b>' },
        'office@example.com': {},
      }),
      // The reply goes to replyTo instead of from. Ada and Office are the user's own addresses in
      // another case and drop out of the Cc, and the invisible character in di's address is
      // removed, which leaves cy and di.
      gmail_get_recipients: () => ({
        from: 'bo@example.com',
        replyTo: 'Desk <desk@example.com>',
        to: 'Ada@example.com, cy@example.com, Office@example.com',
        cc: 'di\u200b@example.com',
      }),
      // The quoted older mail shrinks to "…". The second message has no sender and must vanish,
      // since the expected context has exactly one entry.
      gmail_get_thread: () => ({
        messages: [
          {
            // Turned round, a name can read as somebody else's address.
            from: '"\u202eBo <eve@example.com>" <bo@example.com>',
            date: '2026-05-03',
            body: 'Lunch?\n--- Original Message ---\nold',
          },
          { body: 'From nobody' },
        ],
      }),
      gmail_send_message: () => ({ id: 'm2' }),
    },
  };
  // Two accounts are connected, and the second gets the slug gmail-2 that is used further down.
  const gmail = await cards.connect('gmail', app, ['ada@example.com', 'ada@work.example']);
  const draft = () => cards.draft('gmail_send', REPLY, { accountSlug: 'gmail' });
  // The first card is sent as it is. The second stays a draft, to show what a change of account or
  // destination does.
  const [card, other] = [await draft(), await draft()];
  expect(card.params).toMatchObject({
    cc: 'cy@example.com, di@example.com',
    signature: '<b>Ada</b>',
    replyAddressees: 'desk@example.com',
  });
  const withThread = {
    context: [
      {
        senderId: 'bo@example.com',
        senderName: 'Bo <eve@example.com>',
        body: 'Lunch?\n…',
        timestamp: '2026-05-03T00:00:00.000Z',
      },
    ],
    presentation: { title: 'Reply to desk@example.com' },
  };
  await vi.waitFor(
    async () =>
      expect([await cards.reread(card), await cards.reread(other)]).toMatchObject([withThread, withThread]),
    WAIT,
  );

  await cards.run(card, { action: 'send' });
  // The match is exact: a reply leaves to and subject empty and names the mail by messageId, and
  // replyAddressees stays on the card.
  expect(gmail.argsOf('gmail_send_message')).toEqual([
    {
      body: 'Yes',
      cc: 'cy@example.com, di@example.com',
      messageId: 'm1',
      to: '',
      subject: '',
      from: { address: 'ada@example.com', displayName: 'Ada' },
      signature: '<b>Ada</b>',
    },
  ]);
  await expect.poll(() => cards.notices[0]?.awaitedReplyNote, WAIT).toContain('is armed');

  const revise = (revision: object) => cards.revise(other, revision);
  // A reply is tied to the account that holds its thread, so switching is refused until the
  // destination is a new thread.
  expect(await revise({ accountSlug: 'gmail-2' })).toMatchObject({
    error: { reason: expect.stringContaining('requires a new_thread') },
  });
  await revise({ params: { destination: NEW_MAIL.destination } });
  // Once the destination is a new mail, neither the old conversation nor the Cc taken from it may
  // remain.
  await expect.poll(async () => (await cards.reread(other))?.context).toEqual([]);
  expect((await cards.reread(other))?.params).not.toHaveProperty('cc');
});

test("a mail names the alias that it leaves under, also one of the account's own addresses", async () => {
  const cards = await startActionCards();
  const tools = { gmail_get_send_as_info: () => ({ 'desk@example.com': { isDefault: true } }) };
  // The nested array gives one account two addresses, so the default alias is also an address of
  // the account itself.
  await cards.connect('gmail', { tools }, [['ada@example.com', 'desk@example.com']]);
  const { params } = await cards.draft('gmail_send', NEW_MAIL);
  expect(params).toMatchObject({ sender: 'desk@example.com' });
});

test('a mail names a slow alias and its signature once they are known, and until then leaves without them', async () => {
  const cards = await startActionCards();
  const sendAs = { 'desk@example.com': { isDefault: true, html: '<b>Desk</b>' } };
  const slow = Promise.withResolvers<typeof sendAs>();
  // The look-ups of the two drafts hang on the same promise. Later calls find the list empty and
  // are answered at once.
  const answers = [slow.promise, slow.promise];
  const gmail = await cards.connect('gmail', {
    tools: {
      gmail_get_send_as_info: () => answers.pop() ?? sendAs,
      gmail_send_message: () => ({ id: 'm2' }),
    },
  });
  // Both drafts must return while the alias is still unknown, or this line would never finish.
  const [card, early] = await Promise.all([
    cards.draft('gmail_send', NEW_MAIL),
    cards.draft('gmail_send', { ...NEW_MAIL, message: '**Hi**&#xE0063;\n\n15. May, or\n1. June?' }),
  ]);
  // Has to run before the promise resolves, because it shows a mail leaving under the account's
  // own address without a signature.
  await cards.run(early, { action: 'send', params: early.params });
  slow.resolve(sendAs);
  const known = { params: { sender: 'desk@example.com', signature: '<b>Desk</b>' } };
  await expect.poll(() => cards.reread(card)).toMatchObject(known);
  await cards.run(card, { action: 'send' });
  const mail = { body: 'Noon?', to: 'bo@example.com', subject: 'Lunch' };
  // In the early mail the invisible character is gone. A no-break space after "15." and "1." keeps
  // Markdown from reading a numbered list, and two spaces at the line end keep the line break.
  expect(gmail.argsOf('gmail_send_message')).toEqual([
    {
      ...mail,
      body: '**Hi**\n\n15.\u00a0May, or  \n1.\u00a0June?',
      from: { address: 'ada@example.com' },
    },
    { ...mail, from: { address: 'desk@example.com' }, signature: '<b>Desk</b>' },
  ]);
});

test.each(['gmail', 'outlook'])(
  'a %s mail goes to nobody while the address of one is only begun',
  async (slug) => {
    const cards = await startActionCards();
    const mail = await cards.connect(slug, { tools: { [`${slug}_send_message`]: () => ({}) } });
    // Both dee@exam and Weber must be named in the error. The valid recipient and Cy get nothing
    // either, since the whole mail is held back.
    const card = await cards.draft(`${slug}_send`, {
      ...NEW_MAIL,
      cc: 'dee@exam, Weber, Cy <cy@example.com>',
    });
    expect(await cards.run(card, { action: 'send' })).toMatchObject({
      data: {
        sendError: {
          reason: 'Not an email address: dee@exam, Weber. A name with a comma needs quotation marks.',
        },
      },
    });
    expect(mail.argsOf(`${slug}_send_message`)).toEqual([]);
  },
);

// A reply to one's own mail goes to the people it was sent to, without regard to case in the
// user's address. Otherwise replyTo wins over from when it is filled.
test.each([
  ["the user's own mail", 'ADA@example.com', 'bo@example.com'],
  ["someone else's mail", 'Di <di@example.com>', 'di@example.com'],
  ['a contact form', 'form@example.com', 'eve@example.com', ['Eve <eve@example.com>']],
])('an Outlook reply to %s goes to whom its card names', async (_, from, to, replyTo: string[] = []) => {
  const cards = await startActionCards();
  const outlook = await cards.connect('outlook', {
    tools: {
      outlook_get_email: () => ({
        from,
        replyTo,
        to: ['bo@example.com', 'ada@example.com'],
        cc: ['cy@example.com'],
        conversationId: 'c1',
      }),
      // Seven mails arrive newest first, and the card must show days 3 to 7, oldest first. Title,
      // style, comment and blank paragraph disappear, struck text becomes ~~2m~~, and entities are
      // decoded just once, so "&amp;amp;" ends as "&amp;".
      outlook_list_emails: () => ({
        messages: [7, 6, 5, 4, 3, 2, 1].map((day) => ({
          from: 'bo@example.com',
          uniqueBody: `<head><title>Hi</title><style>P {margin:0}</style ><p>Day&nbsp;${day}</p><!-- > --><p>&nbsp;</p>F&uuml;r <b>A</b>, &amp;amp; B&#8217;s <s>2m</s> <span>1m</span>`,
          date: `2026-05-0${day}`,
        })),
      }),
      outlook_send_message: () => ({ id: 'm2', conversationId: 'c1' }),
    },
  });
  const card = await cards.draft('outlook_send', REPLY);
  const newestFive = [3, 4, 5, 6, 7].map((day) => ({ body: `Day ${day} Für A, &amp; B’s ~~2m~~ 1m` }));
  await expect.poll(async () => (await cards.reread(card))?.context).toMatchObject(newestFive);
  await cards.run(card, { action: 'send' });
  expect(outlook.argsOf('outlook_send_message')).toEqual([
    { body: 'Yes', cc: expect.stringContaining('cy@example.com'), messageId: 'm1', to, subject: '' },
  ]);
});

test.each([
  ['gmail', 'gmail_get_recipients', 'ada@example.com'],
  ['outlook', 'outlook_get_email', ['ada@example.com']],
])('a %s reply names whom it answers as soon as its account has said so', async (slug, tool, to) => {
  const cards = await startActionCards();
  const headers = { from: 'bo@example.com', to };
  const slow = Promise.withResolvers<typeof headers>();
  // The tool calls this variable afresh each time, so assigning another function changes what
  // later look-ups get.
  let look = (): unknown => slow.promise;
  await cards.connect(slug, { tools: { [tool]: () => look() } });
  const named = { presentation: { title: 'Reply to bo@example.com' } };
  const card = await cards.draft(`${slug}_send`, REPLY);
  // Drafting doesn't wait for the account, so the title can't name the addressee yet.
  expect(card).not.toMatchObject(named);
  slow.resolve(headers);
  await expect.poll(() => cards.reread(card), WAIT).toMatchObject(named);

  look = () => {
    throw new Error('Busy');
  };
  const other = await cards.draft(`${slug}_send`, REPLY);
  // The empty context shows that the failed look-up is over. Without this wait the draft's own
  // look-up might still get the headers, and the refresh below would prove nothing.
  await expect.poll(() => cards.reread(other), WAIT).toMatchObject({ context: [] });
  look = () => headers;
  await cards.service.refreshThread(other);
  expect(await cards.reread(other)).toMatchObject(named);
});

test('an Outlook reply that was drafted while nobody could say whom it answers waits until that is known', async () => {
  const cards = await startActionCards();
  let isReachable = false;
  const outlook = await cards.connect('outlook', {
    tools: {
      outlook_get_email: () => {
        if (!isReachable) throw new Error('Busy');
        // The mail is the user's own, so the reply belongs to bo. Sending to its from address
        // would send it back to the user.
        return { from: 'ada@example.com', to: ['bo@example.com'] };
      },
      outlook_send_message: () => ({ id: 'm2' }),
    },
  });
  const card = await cards.draft('outlook_send', REPLY);
  const send = () => cards.run(card, { action: 'send' });
  expect(await send()).toMatchObject({
    data: { sendError: { reason: expect.stringContaining('nothing was sent') } },
  });
  isReachable = true;
  expect(await send()).toMatchObject({ data: { outcome: 'executed' } });
  // One entry after two attempts proves that the refused one sent nothing.
  expect(outlook.argsOf('outlook_send_message')).toMatchObject([{ messageId: 'm1', to: 'bo@example.com' }]);
});

// A detected duplicate counts as success, because the event exists. A conflict status is an error
// even next to created, and its message has to say that the event was made anyway.
test.each([
  [{ created: true }, { outcome: 'executed' }],
  [{ duplicate_detected: true }, { outcome: 'executed' }],
  [
    { created: true, status: 'ATTENDEE_CONFLICT_BLOCKED' },
    {
      sendError: {
        vendorCode: 'ATTENDEE_CONFLICT_BLOCKED',
        message: expect.stringContaining('created all the same'),
      },
    },
  ],
  ['Done', { sendError: { message: 'Google Calendar did not confirm event creation.' } }],
])('a calendar that answers %j gets the event as it was drafted', async (answer, data) => {
  const cards = await startActionCards();
  const calendar = await cards.connect('google-calendar', { tools: { gcal_create_event: () => answer } });
  const event = { summary: 'Lunch', start_time: '2026-05-03T12:00', end_time: '2026-05-03T13:00' };
  const card = await cards.draft('google_calendar_create_event', { ...event, summary: ' Lunch ' });
  expect(await cards.run(card, { action: 'send' })).toMatchObject({ data });
  // Exact equality shows that the summary was trimmed and no further field was added.
  expect(calendar.argsOf('gcal_create_event')).toEqual([event]);
});

test('an event is sent with the address of each guest, who are all to hear of it, and shows their names', async () => {
  const cards = await startActionCards();
  const calendar = await cards.connect('google-calendar', { tools: { gcal_create_event: () => ({}) } });
  // One entry holds two guests parted by a semicolon, and the comma inside the quoted name must
  // not split it. A guest without an address is passed on as written.
  const card = await cards.draft('google_calendar_create_event', {
    summary: 'Lunch',
    start_time: '2026-05-03T12:00',
    end_time: '2026-05-03T13:00',
    attendees: ['"Lin, Grace" <grace@example.com>; bo@example.com', 'Cy'],
  });
  const shown = ['"Lin, Grace" <grace@example.com>', 'bo@example.com', 'Cy'];
  expect(card.params.attendees).toEqual(shown);
  await cards.run(card, { action: 'send' });
  expect(calendar.argsOf('gcal_create_event')).toMatchObject([
    { attendees: ['grace@example.com', 'bo@example.com', 'Cy'], send_updates: 'all' },
  ]);
});

test("a call needs the setting and a valid number, but not the chat's agent, and is unconfirmed when it may have been placed", async () => {
  // A server error and a success without a callId both leave open whether the phone rang. Only the
  // third answer confirms the call.
  const answers = [
    { status: 500, body: '' },
    { status: 200, body: '{}' },
    { status: 200, body: '{"callId":"c-1"}' },
  ];
  const upstream = await startLoopbackServer((_, response) => {
    const { status, body } = answers.shift() ?? { status: 404, body: '' };
    response.writeHead(status).end(body);
  });
  onTestFinished(upstream.close);
  const cards = await startActionCards();
  cards.backend.setUpstreams({ calls: { url: upstream.url } });
  const call = { phoneNumber: '+14155550123', task: 'Book a table' };

  await expect(cards.draft('phone_call', call)).rejects.toThrow('Phone calls are disabled');
  saveConfig({ workspaces: [], defaultWorkspaceId: null, phoneCallsEnabled: true });
  await expect(cards.draft('phone_call', { ...call, phoneNumber: '+1 415' })).rejects.toThrow('E.164');
  const card = await cards.draft('phone_call', { ...call, context: ' ' });
  const place = () => cards.run(card, { action: 'send', params: card.params });
  const unconfirmed = { data: { sendError: { class: 'outcome_unknown' } } };
  // The awaits run in order, so each attempt takes the next answer. An unconfirmed card can be
  // sent again.
  expect([await place(), await place(), await place()]).toMatchObject([
    unconfirmed,
    unconfirmed,
    { data: { outcome: 'executed' } },
  ]);
  // Just one notice exists after three attempts, so the unconfirmed ones posted none.
  expect(cards.notices).toMatchObject([{ title: 'Call +14155550123', callId: 'c-1' }]);
});
