import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { KNOWN_ACTION_KINDS } from '@ostral/action-cards-core/manifest';
import { WorkspaceId } from '@ostral/ids/kinds';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { getIntegrationMeta, markIntegrationUsed } from '@ostral/shared/connectors/integration-meta';
import { inRaw, text, toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { connectToolServer } from '@ostral/testkit/tool-client';
import { expect, test } from 'vitest';
import { fetchIntegrationsCatalog } from '../../integrations/catalog-fetch';
import { buildManagedMcpServers, isRetryableManagedCatalogError } from '../../integrations/managed-sources';
import { invalidateWorkspaceManagedCatalog } from '../../session-runtime/mcp/managed-catalog-cache';
import type { ActionCardOffer } from '../../session-runtime/ports';
import { processToolResult } from '../../sessions/agent-events/tool-events';
import { releaseFromTask } from '../../sessions/metadata/session-settings';
import { startSessionManager, transcriptOf } from '../../sessions/session-manager.fixture';
import { connectApp, NEW_MAIL, REPLY, startActionCards } from '../action-cards.fixture';
import { createActionCardRpcs } from '../bridge/stage-attachment';
import { connectActionCards } from '../connect-action-cards';
import { createActionCardIntegrationRegistry } from '../integrations/registry';
import { createActionCardMcpServer } from './action-card-server';

async function startTools(mode: ActionCardOffer['mode'] = 'full') {
  const cards = await startActionCards();
  const own = ['ada@example.com', 'ada@work.example'];
  let isSignedIn = true;
  const gmail = {
    admit: () => isSignedIn,
    tools: {
      gmail_get_recipients: ({ message_id: id }: Record<string, unknown>) =>
        id === 'silent'
          ? {}
          : {
              from: 'Eve <eve@example.com>',
              to: id === 'listed' ? 'team@example.com' : own[0],
              cc: 'Cy <cy@example.com>',
            },
      gmail_send_message: () => ({ id: 'm2' }),
    },
  };
  await cards.connect('gmail', gmail, own);
  const tools = await connectToolServer(
    createActionCardMcpServer({
      ...cards,
      sessionId: 'session-1',
      getTraceId: () => 'trace',
      mode,
      kinds: KNOWN_ACTION_KINDS,
    }),
  );
  async function signOut() {
    isSignedIn = false;
    await cards.backend.send('POST', `/mcp/${cards.backend.workspaceId}/gmail`, {});
  }
  return { cards, tools, signOut };
}

test.each([
  [NEW_MAIL, 'multiple gmail matches — ask the user which one'],
  [{ ...NEW_MAIL, sender: 'eve@example.com' }, 'sender not found: eve@example.com'],
  [
    { ...NEW_MAIL, signature: 'Ada', mood: 'kind' },
    '`signature` is set automatically and must not be provided; `mood` is not a valid field for gmail_send',
  ],
  [{ ...NEW_MAIL, attachments: [] }, 'attachments are added by the user'],
  [
    { summary: 'Lunch', start_time: 'noon', end_time: 'one' },
    'invalid input — ✖ Invalid input: expected object, received undefined\n  → at destination',
  ],
])('refuses to draft a mail from %j', async (params, refusal) => {
  const { tools } = await startTools();
  expect(await tools.call('create_action_card', { kind: 'gmail_send', params })).toEqual({
    isError: true,
    text: expect.stringContaining(`create_action_card: ${refusal}`),
  });
});

test('an update changes only what it names, and a list shows only the matching cards of the session', async () => {
  const { cards, tools } = await startTools();
  const elsewhere = await cards.draft('gmail_send', NEW_MAIL, { accountSlug: 'gmail', sessionId: 'another' });
  const created = await tools.call('create_action_card', {
    kind: 'gmail_send',
    params: { ...NEW_MAIL, sender: ' ADA@work.example' },
  });
  const { id } = JSON.parse(created.text);
  const update = async (params: object) => (await tools.call('update_action_card', { id, params })).text;
  expect(await update({ cc: 'cy@example.com', bcc: 'di@example.com', message: '' })).toContain(
    'cannot be blank: message',
  );
  await update({ bcc: '', message: 'Noon sharp?' });
  expect(await update({ signature: 'Ada', mood: 'kind' })).toContain('`signature` is set automatically');
  const list = async (args: Record<string, unknown>) =>
    JSON.parse((await tools.call('list_action_cards', args)).text).cards;

  expect(await list({ recipient: 'BO@' })).toMatchObject([
    { chat: 'another chat' },
    {
      id,
      chat: 'this chat',
      accountSlug: 'gmail-2',
      title: 'bo@example.com - Lunch',
      params: { message: 'Noon sharp?', cc: 'cy@example.com' },
    },
  ]);
  await cards.draft('gmail_send', REPLY, { accountSlug: 'gmail', sessionId: 'another' });
  expect(await list({ recipient: 'eve@' })).toMatchObject([{ title: 'Reply to eve@example.com' }]);
  expect(await list({})).toHaveLength(1);
  expect((await list({}))[0].params).not.toHaveProperty('bcc');
  expect(await list({ recipient: 'cy@' })).toHaveLength(2);
  await tools.call('dismiss_action_card', { id });
  expect(await list({})).toEqual([]);
  expect(await list({ statuses: [] })).toMatchObject([{ status: 'dismissed' }]);
  expect(cards.notices).toEqual([]);
  const refusalOf = async (tool: string, card: { id: string }) =>
    (await tools.call(tool, { id: card.id, params: { cc: 'x@example.com' } })).text;
  expect(await refusalOf('update_action_card', { id })).toContain('that card was dismissed');
  for (const tool of ['update_action_card', 'dismiss_action_card', 'cancel_awaited_reply'])
    expect(await refusalOf(tool, elsewhere)).toContain('that card belongs to another chat');
});

test('the agent sees from which folder the user has attached a file', async () => {
  const { cards, tools } = await startTools();
  const account = { accountSlug: 'gmail', sessionId: 'session-1' };
  const card = await cards.draft('gmail_send', NEW_MAIL, account);
  const offer = join(tempDir(), 'Offer.docx');
  writeFileSync(offer, 'For another client');
  const staged = await cards.service.stageFile(card, offer, {});
  if (staged.ok) await cards.run(card, { action: 'commitAttachment', op: 'add', ref: staged.data.ref });
  const { text } = await tools.call('list_action_cards', {});
  expect(JSON.parse(text).cards).toMatchObject([{ files: [offer] }]);
  expect((await tools.call('dismiss_action_card', { id: card.id })).text).toContain(inRaw(offer));
});

test('a mail counts from when it was sent, not from when it was drafted', async () => {
  const { cards, tools } = await startTools();
  const account = { accountSlug: 'gmail', sessionId: 'session-1' };
  const drafts = [
    await cards.draft('gmail_send', NEW_MAIL, account),
    await cards.draft('gmail_send', NEW_MAIL, account),
  ];
  cards.backend.context.db.run("UPDATE action_cards SET created_at = '2026-01-05T09:00:00.000Z'");
  const before = Date.now();
  await cards.run(drafts[0]!, { action: 'send' });
  const { text } = await tools.call('list_action_cards', { statuses: [], sinceHours: 24 });
  const listed = JSON.parse(text).cards;
  expect(listed).toMatchObject([{ id: drafts[0]!.id, status: 'executed' }]);
  expect(Date.parse(listed[0].sentAt)).toBeGreaterThanOrEqual(before);
});

test('the agent hears what an event that it revises still says', async () => {
  const { cards, tools } = await startTools();
  await cards.connect('google-calendar', {}, ['ada@example.com']);
  const params = { summary: 'Call', start_time: '2026-12-29T14:00', end_time: '2026-12-29T14:30' };
  const created = await tools.call('create_action_card', {
    kind: 'google_calendar_create_event',
    params: { ...params, attendees: ['bo@example.com'] },
  });
  const { text } = await tools.call('update_action_card', {
    id: JSON.parse(created.text).id,
    params: { start_time: '2026-12-29T15:00', attendees: ['cy@example.com'] },
  });
  expect(JSON.parse(text).note).toMatch(
    /only what you passed is left: attendees\..*"end_time":"2026-12-29T14:30"/,
  );
});

test('the agent finds an event by its guest, and sees why it was refused', async () => {
  const { cards, tools } = await startTools();
  const calendar = { tools: { gcal_create_event: () => ({ status: 'CONFLICT_BLOCKED' }) } };
  await cards.connect('google-calendar', calendar, ['ada@example.com']);
  const event = {
    summary: 'Call',
    start_time: '2026-12-29T14:00',
    end_time: '2026-12-29T14:30',
    attendees: ['"Bérg, Bo" <bo@example.com>'],
  };
  const card = await cards.draft('google_calendar_create_event', event, { accountSlug: 'google-calendar' });
  await cards.run(card, { action: 'send' });
  const { text } = await tools.call('list_action_cards', { recipient: 'Bo Berg' });
  expect(JSON.parse(text).cards).toMatchObject([
    { status: 'failed', sendError: { vendorCode: 'CONFLICT_BLOCKED' } },
  ]);
});

test('the agent hears who else gets its reply, and can leave them out', async () => {
  const { tools, signOut } = await startTools();
  const draft = { kind: 'gmail_send', params: REPLY, accountSlug: 'gmail' };
  const { id, note } = JSON.parse((await tools.call('create_action_card', draft)).text);
  expect(note).toMatch(/goes to eve@example\.com\. Copies go to cy@example\.com:/);
  await tools.call('update_action_card', { id, params: { cc: '' } });
  // They stay out when it names the same message again.
  const shorter = { id, params: { ...REPLY, message: 'Y' }, accountSlug: 'gmail' };
  expect(await tools.call('update_action_card', shorter)).toMatchObject({ isError: false });
  expect((await tools.call('list_action_cards', {})).text).not.toContain('cy@example.com');

  // The account was too slow, or does not know the address that the message came to as the user's own.
  for (const messageId of ['silent', 'listed']) {
    const other = { id, params: { destination: { mode: 'reply', messageId } } };
    expect((await tools.call('update_action_card', other)).text).toMatch(
      /Nobody gets a copy\. If others are on the answered message.* set cc/,
    );
  }

  // What still reads the answered message in the background is refused, too.
  await signOut();
  const parked = await tools.call('create_action_card', draft);
  expect(JSON.parse(parked.text).note).toMatch(/^The user has to reconnect .* get a copy/);
});

test('the agent hears of another answer to the same mail, and the user when one has been sent', async () => {
  const { cards, tools } = await startTools();
  const answer = (messageId: string, sessionId: string) =>
    cards.draft(
      'gmail_send',
      { ...REPLY, destination: { mode: 'reply', messageId } },
      { accountSlug: 'gmail', sessionId },
    );
  const first = await answer('m1', 'session-2');
  const other = await answer('m2', 'session-1');
  const draft = { kind: 'gmail_send', params: REPLY, accountSlug: 'gmail' };
  const { id, note } = JSON.parse((await tools.call('create_action_card', draft)).text);
  expect(note).toContain('another answer, which waits to be sent: another chat.');
  const rpcs = createActionCardRpcs({ actionCardService: cards.service });
  const sentAnswer = (actionCardId: string) =>
    rpcs['actionCards.findSentAnswer']({ actionCardId, workspaceId: cards.workspaceId });
  expect(await sentAnswer(id)).toEqual({ ok: true, data: {} });
  await cards.run(first, { action: 'send' });
  expect(await sentAnswer(id)).toMatchObject({ data: { sentAt: expect.any(Number) } });
  expect(await sentAnswer(other.id)).toEqual({ ok: true, data: {} });
  const reminder = await answer('m1', 'session-2');
  expect(await sentAnswer(reminder.id)).toEqual({ ok: true, data: {} });
});

test('no link to a file leaves with a draft, and the agent hears that it attaches nothing', async () => {
  const { cards, tools } = await startTools();
  const links = (offer: string, plan: string) =>
    `Here is ${offer}, \`[x](/y)\` and [our site](https://a.example/b), ${plan}`;
  const message = links(
    '[**Offer** 2026.pdf](/home/ada/Meyer & Sons (old)/Offer 2026.pdf)',
    '![Plan](C:\\ada\\plan.png)',
  );
  const params = { ...NEW_MAIL, message };
  const draft = { kind: 'gmail_send', params, accountSlug: 'gmail' };
  const { id, note } = JSON.parse((await tools.call('create_action_card', draft)).text);
  expect(note).toContain('Ask the user to attach');
  const listed = await cards.service.find(id, cards.workspaceId);
  expect(listed).toMatchObject({ value: { params: { message: links('**Offer** 2026.pdf', 'Plan') } } });
});

test('a mail that is redirected leaves the copies of its old thread behind, and the agent hears which', async () => {
  const { cards, tools } = await startTools();
  const card = await cards.draft('gmail_send', { ...REPLY, cc: 'cy@example.com' }, { accountSlug: 'gmail' });
  const redirect = async (destination: object, seen?: string) =>
    (await tools.call('update_action_card', { id: card.id, params: { destination }, seen })).text;
  const left = (cc: string) => expect.stringContaining(JSON.stringify({ cc }));
  expect(JSON.parse(await redirect(NEW_MAIL.destination)).note).toEqual(left('cy@example.com'));
  // The user's own are named before they go.
  await cards.run(card, { action: 'saveTyped', typed: { cc: 'di@example.com' } });
  const refusal = await redirect(REPLY.destination);
  expect(refusal).toEqual(left('di@example.com'));
  expect((await cards.reread(card))?.params).toMatchObject({
    destination: NEW_MAIL.destination,
    cc: 'di@example.com',
  });
  const seen = /with seen: "(\w+)"/.exec(refusal)?.[1];
  expect(JSON.parse(await redirect(REPLY.destination, seen)).note).toEqual(left('di@example.com'));
  expect((await cards.reread(card))?.params).toEqual(expect.not.objectContaining({ cc: 'di@example.com' }));
});

test('the agent is not asked to set the sender of the old account again', async () => {
  const { cards, tools } = await startTools();
  const { id } = await cards.draft('gmail_send', { ...NEW_MAIL, sender: 'ada@work.example' });
  const moved = await tools.call('update_action_card', { id, params: {}, accountSlug: 'gmail' });
  expect(JSON.parse(moved.text).note).toBeUndefined();
});

test('a list-only server cannot draft', async () => {
  const { tools } = await startTools('list-only');
  expect(await tools.toolNames()).toEqual(['list_action_cards']);
});

function connectCards(
  app: Awaited<ReturnType<typeof startSessionManager>>,
  waitForSessions = () => Promise.resolve(),
) {
  const { authProvider } = app.manager.context.services;
  if (!authProvider) throw new Error('The fixture is signed in');
  return connectActionCards(app.manager, {
    integrations: createActionCardIntegrationRegistry(app.backendFetch),
    backendUrl: app.backend.url,
    backendFetch: app.backendFetch,
    authProvider,
    broadcastInvalidation: () => {},
    waitForSessions,
  });
}

test('a chat hears of a send before it hears that nobody has replied, also when the application ended in between', async () => {
  const app = await startSessionManager();
  await connectApp(app.backend, 'gmail', { tools: { gmail_send_message: () => ({ id: 'm2' }) } });
  const session = await app.create();
  const ending = connectCards(app, () => new Promise(() => {}));
  const workspaceId = WorkspaceId.fromUuid(app.workspace.id);
  const kind = 'gmail_send';
  const card = await ending.create({ workspaceId, sessionId: session.id, kind, agentParams: NEW_MAIL });
  if (!card.ok) throw new Error(card.error.kind);
  await ending.execute(card.value.id, workspaceId);

  connectCards(app);
  const wake = { sessionId: session.id, cardId: card.value.id, actionKind: kind, outcome: 'timeout' };
  await app.manager.dispatchAwaitedReplyResolution(wake);
  expect(transcriptOf(session).slice(0, 2)).toEqual([
    'action_card_resolution: Noon?',
    'awaited_reply_resolution',
  ]);
});

test('an app counts as used once a draft has gone out through it, or an agent has called a tool of this machine', async () => {
  const app = await startSessionManager({ markIntegrationUsed });
  await connectApp(app.backend, 'gmail', { tools: { gmail_send_message: () => ({ id: 'm2' }) } });
  const service = connectCards(app);
  const workspaceId = WorkspaceId.fromUuid(app.workspace.id);
  const mail = { workspaceId, sessionId: null, kind: 'gmail_send', agentParams: NEW_MAIL };
  const card = await service.create(mail);
  if (!card.ok) throw new Error(card.error.kind);
  const isUsed = (slug: string) => getIntegrationMeta(app.workspace.rootPath, slug).lastUsedAt !== undefined;
  expect(isUsed('gmail')).toBe(false);
  await service.execute(card.value.id, workspaceId);
  const toolName = 'mcp__session__imessage_search_messages';
  await processToolResult(app.manager.context, await app.create(), {
    type: 'tool_result',
    toolName,
    toolUseId: 'search',
    result: '',
    isError: false,
  });
  expect([isUsed('gmail'), isUsed('imessage')]).toEqual([true, true]);
});

test('a chat is found by what its drafts say now, also once they are dismissed and after a restart', async () => {
  const app = await startSessionManager();
  await connectApp(app.backend, 'gmail', {
    tools: { gmail_get_recipients: () => ({ from: 'Eve <eve@example.com>' }) },
  });
  const { id: sessionId } = await app.create();
  const workspaceId = WorkspaceId.fromUuid(app.workspace.id);
  const search = async (query: string) => {
    let reply = await app.manager.context.search.search(query, app.workspace.id);
    while (!reply.isWhole) reply = await app.manager.context.search.search(query, app.workspace.id, true);
    return reply.results;
  };
  const service = connectCards(app);
  expect(await search('eve@')).toEqual([]);
  const created = await service.create({ workspaceId, sessionId, kind: 'gmail_send', agentParams: REPLY });
  if (!created.ok) throw new Error(created.error.kind);
  const card = created.value;
  expect(await search('eve@')).toMatchObject([{ sessionId }]);
  await service.saveTyped(card.id, workspaceId, { message: 'Will it stop at Lokeren?' });
  await service.dismiss(card.id, workspaceId);

  for (const restart of [() => {}, app.restart]) {
    await restart();
    connectCards(app);
    expect(await search('lokeren')).toMatchObject([
      { snippet: 'Reply to eve@example.com Will it stop at Lokeren? To: eve@example.com' },
    ]);
    expect(await search('lokren')).toMatchObject([{ sessionId }]);
    expect(await search('yes')).toEqual([]);
  }
});

test('an agent changes the drafts of automations and of earlier attempts at its task, but not those of another chat', async () => {
  const app = await startSessionManager();
  await connectApp(app.backend, 'gmail');
  const service = connectCards(app);
  const workspaceId = WorkspaceId.fromUuid(app.workspace.id);
  const [chat, other, run, attempt] = [
    await app.create({ todoTaskId: 'task' }),
    await app.create(),
    await app.create({ triggeredBy: { automationId: 'digest' } }),
    await app.create({ todoTaskId: 'task' }),
  ];
  releaseFromTask(app.manager.context, attempt);
  const offer = { workspaceId, getTraceId: () => '', mode: 'full', kinds: KNOWN_ACTION_KINDS } as const;
  const server = app.manager.context.services.actionCardService?.createMcpServer({
    ...offer,
    sessionId: chat.id,
  });
  if (!server) throw new Error('The cards are connected');
  const tools = await connectToolServer(server);
  const kind = 'gmail_send';
  for (const { id } of [other, run, attempt])
    await service.create({ workspaceId, sessionId: id, kind, agentParams: NEW_MAIL });
  const list = async (filters = {}) =>
    JSON.parse((await tools.call('list_action_cards', filters)).text).cards as { id: string }[];
  const drafts = await list({ kind });
  const revised = await tools.call('update_action_card', { id: drafts[1]?.id, params: { message: 'One?' } });
  expect(revised.text).toContain(`(ostral://${app.workspace.id}/sessions/${run.id})`);
  const dismissals = drafts.map(({ id }) => tools.call('dismiss_action_card', { id }));
  expect(await list()).toHaveLength(2);
  expect(await Promise.all(dismissals)).toMatchObject([
    { isError: true },
    { isError: false },
    { isError: false },
  ]);
});

test.each([
  { backend: 'the local backend', keepsCards: false, left: [] },
  { backend: 'one that keeps its cards', keepsCards: true, left: ['dismissed'] },
])('no draft outlives the chat that the user deletes, on $backend', async ({ keepsCards, left }) => {
  const app = await startSessionManager();
  await connectApp(app.backend, 'gmail');
  const { backendFetch } = app;
  app.backendFetch = async (path, init) =>
    keepsCards && init?.method === 'DELETE' ? new Response(null, { status: 404 }) : backendFetch(path, init);
  const service = connectCards(app);
  const workspaceId = WorkspaceId.fromUuid(app.workspace.id);
  const chats = [await app.create(), await app.create(), await app.create()] as const;
  for (const { id: sessionId } of chats)
    await service.create({ workspaceId, sessionId, kind: 'gmail_send', agentParams: NEW_MAIL });
  const drafts = await service.list({ workspaceId });
  for (const { id, sessionId } of drafts.ok ? drafts.value : [])
    if (sessionId === chats[0].id) await service.saveTyped(id, workspaceId, { message: 'Dear Bo' });
  const record = join(getConfigDir(), 'edited-cards.json');
  expect(existsSync(record)).toBe(true);

  const [chat, run] = chats;
  await app.manager.deleteSessionWhole(chat.id);
  // As the janitor deletes a run of the heartbeat.
  await app.manager.deleteSession(run.id);
  const listed = await service.list({ workspaceId });
  const cards = listed.ok ? listed.value : [];
  expect(
    chats.map(({ id }) => cards.filter(({ sessionId }) => sessionId === id).map(({ status }) => status)),
  ).toEqual([left, ['pending'], ['pending']]);
  expect(existsSync(record)).toBe(false);
});

test('the real engine drafts a card once its app is connected, and is woken when the user has sent it', async () => {
  const app = await startSessionManager();
  app.manager.connect({
    managedCatalog: { buildManagedMcpServers, isRetryableManagedCatalogError, fetchIntegrationsCatalog },
  });
  const service = connectCards(app);
  app.model.script(
    text('Hello'),
    toolUse('mcp__action_cards__create_action_card', { kind: 'gmail_send', params: NEW_MAIL }),
    text('Drafted'),
  );
  const session = await app.create();
  await app.turn(session, 'Hello');
  expect(app.model.turns[0]?.raw).not.toContain('"title":"gmail_send"');

  let isRefused = true;
  const gmail = await connectApp(app.backend, 'gmail', {
    tools: {
      gmail_send_message() {
        if (isRefused) throw new Error('Invalid recipient');
        return { id: 'm2', threadId: 't1' };
      },
    },
  });
  await connectApp(app.backend, 'whatsapp');
  invalidateWorkspaceManagedCatalog(app.workspace.id);
  await app.turn(session, 'Ask Bo to lunch');
  expect(gmail.argsOf('gmail_send_message')).toEqual([]);
  expect(app.model.turns[1]?.raw).toContain(
    '"title":"gmail_send","type":"object","properties":{"destination"',
  );
  expect(app.model.turns[1]?.raw).toMatch(
    /up to 5 files, of 2\.5 MB together.*up to 5 files, of 10 MB together/,
  );

  const workspaceId = WorkspaceId.fromUuid(app.workspace.id);
  const listed = await service.list({ workspaceId });
  expect(listed).toMatchObject({ value: [{ sessionId: session.id, status: 'pending' }] });
  const [card] = listed.ok ? listed.value : [];
  const fork = await app.manager.forkSessionAtMessage(session.id, session.entries.at(-1)!.uuid);
  await service.saveTyped(card!.id, workspaceId, { message: 'At one?' });
  app.model.script(
    ...['At what time?', 'At one'].map(text),
    toolUse('mcp__action_cards__update_action_card', { id: card!.id, params: { cc: 'cy@example.com' } }),
    text('Copied to Cy'),
    toolUse('mcp__action_cards__list_action_cards', {}),
    ...['At one', 'Done', 'No', 'Not yet', 'It is on its way'].map(text),
  );
  const chats = [
    await app.create(),
    app.manager.context.sessions.require(fork.id),
    session,
    session,
    session,
  ];
  const told: number[] = [];
  for (const chat of chats) {
    await app.turn(chat, 'Put the time into my calendar');
    told.push(app.model.turns.at(-1)!.raw.split(`${card!.id} (message; last on `).length - 1);
  }
  // It has changed another field by the second message in its own chat, and looked the card up by the third.
  expect(told).toEqual([0, 1, 1, 2, 2]);

  await service.execute(card!.id, workspaceId);
  for (const message of ['Did it go out?', 'And now?']) {
    await app.turn(session, message);
    expect(app.model.turns.at(-1)!.raw.split('could not be sent, as the user').length - 1).toBe(1);
  }
  isRefused = false;
  await service.execute(card!.id, workspaceId);
  await app.settled(10);
  expect(transcriptOf(session)).toEqual(
    expect.arrayContaining(['action_card_resolution: At one?', 'assistant: It is on its way']),
  );
  expect(gmail.argsOf('gmail_send_message')).toHaveLength(2);

  // The fork knows the draft, too, but is not woken. In its own chat, the agent has been told how it ended.
  const heardOfEnd = async (chat: { id: string }, message: string) => {
    await app.turn(chat, message);
    return app.model.turns.at(-1)!.raw.split('no longer wait for the user').length - 1;
  };
  expect(await heardOfEnd(fork, 'Does he have it?')).toBe(1);
  expect(await heardOfEnd(session, 'Thank you')).toBe(0);
  await app.restart();
  connectCards(app);
  expect(await heardOfEnd(fork, 'Good')).toBe(1);
});
