/*
 * Drives action cards from draft to ending against fakes: a test starts its own cards, connects an
 * app whose tools are functions in the test, makes a card and acts on it. Results are read in
 * three places: the answer of the call, the arguments that the tool received, and the notices for
 * the session. Whatever the service finishes after its answer is polled for. A restart is played
 * by building another service over the same cards.deps, so what that one knows has to come from
 * there and not from the first one's memory.
 */
import { rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as nextTask } from 'node:timers/promises';
import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { createIntegrationRegistry } from '@ostral/action-cards-core/registry';
import { sleep } from '@ostral/core/async/delay';
import { quoteName } from '@ostral/core/text/quoted-text';
import { ActionCardId } from '@ostral/ids/kinds';
import { setMissingBackendFeatures } from '@ostral/shared/backend/backend-offer';
import { tempDir } from '@ostral/testkit/temp-dir';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { toPickedFiles } from '../../files/picked-files';
import { NEW_MAIL, REPLY, startActionCards } from '../action-cards.fixture';
import { createActionCardsResource } from '../bridge/action-cards-resource';
import { createAwaitedRepliesResource } from '../bridge/awaited-replies-resource';
import { createActionCardRpcs } from '../bridge/stage-attachment';
import { createActionCardService } from '../create-action-card-service';
import { gmailSendIntegration } from '../integrations/email/gmail';

type Cards = Awaited<ReturnType<typeof startActionCards>>;

/**
 * The answer of a send that worked. A test that needs a failure, a delay or one more tool brings
 * its own functions or spreads these.
 */
const SENDS = { tools: { gmail_send_message: () => ({ id: 'm2', threadId: 't1' }) } };
/**
 * The order counts: the second address belongs to the slug gmail-2 and to account index 1, which
 * is how setAccountState and the disconnect call refer to it.
 */
const TWO_ACCOUNTS = ['ada@example.com', 'ada@work.example'];
/**
 * For polls on work that goes on behind an answer. A poll ends with its first success, so the
 * minute is only spent when a test fails.
 */
const WAIT = { timeout: 60_000 };

/**
 * Makes a path and no file; stage writes the content. The space and the umlaut of the default name
 * have to survive up to the tool's arguments and the notice.
 */
const newFile = (name = 'menü 1.txt') => join(tempDir(), name);

/**
 * Takes the route of a picked file: the path is exchanged for a handle, and the RPC is given the
 * handle instead of the path. Its answer is returned untouched, so that a test can examine a
 * refusal.
 */
async function stage({ service }: Cards, card: ActionCard, content: string, path = newFile()) {
  writeFileSync(path, content);
  const [picked] = await toPickedFiles([path]);
  return createActionCardRpcs({ actionCardService: service })['actionCards.stageAttachment']({
    actionCardId: card.id,
    workspaceId: card.workspaceId,
    handle: picked?.handle,
  });
}

/**
 * Stages the content and then commits the ref to the card as the user's own change. A refused
 * staging throws here, so a test does not go on with a card that lacks its file. The returned ref
 * is what the card's params are compared with.
 */
async function attach(cards: Cards, card: ActionCard, path?: string, content = 'soup') {
  const staged = await stage(cards, card, content, path);
  if (!staged.ok) throw new Error(staged.error.message);
  await cards.run(card, { action: 'commitAttachment', op: 'add', ref: staged.data.ref });
  return staged.data.ref;
}

describe('sending', () => {
  test('two sends make one call, with the edited text and the attached file', async () => {
    const cards = await startActionCards();
    const gmail = await cards.connect('gmail', SENDS);
    const card = await cards.draft('gmail_send', NEW_MAIL);
    const ref = await attach(cards, card);

    const params = {
      ...NEW_MAIL,
      cc: 'cy@example.com; <di@example.com>',
      message: 'One?',
      attachments: [ref],
    };
    const command = { action: 'send', params };
    const executed = { ok: true, data: { outcome: 'executed' } };
    // Both sends are started before either has ended. The second gets the same executed answer as
    // the first instead of an error, while the tool's list of calls holds a single entry.
    expect(await Promise.all([cards.run(card, command), cards.run(card, command)])).toEqual([
      executed,
      executed,
    ]);
    expect(gmail.argsOf('gmail_send_message')).toEqual([
      {
        to: 'bo@example.com',
        cc: 'cy@example.com, di@example.com',
        subject: 'Lunch',
        body: 'One?',
        from: { address: 'ada@example.com' },
        actionCardId: card.id,
        attachments: [{ ...ref, filename: 'menü 1.txt', contentBase64: btoa('soup') }],
      },
    ]);
    // The notice can come after the send has answered, hence the poll. changedByUser names just
    // the fields that differ from the agent's draft: the subject and the recipient went out as
    // drafted and are not in it.
    await expect
      .poll(() => cards.notices, WAIT)
      .toMatchObject([
        {
          cardId: card.id,
          title: 'bo@example.com - Lunch',
          changedByUser: [expect.stringMatching(/^attachments \(".+menü 1\.txt"\)$/), 'cc', 'message'],
          wakesAgent: true,
          awaitedReplyNote: expect.stringContaining('is armed'),
          replyAwaitedUntil: expect.any(Number),
          content: {
            header: expect.stringMatching(
              /^From: ada@example.com\nTo: bo@example.com\nCc: cy@example.com, di@example.com\nSubject: Lunch\nFiles: menü 1.txt \(.*ostral-test-.*\)$/,
            ),
            message: 'One?',
          },
        },
      ]);
    // Once the card is executed, a later send no longer finds it. That differs from the second of
    // two simultaneous sends, which shares the first one's answer.
    expect(await cards.run(card, { action: 'send' })).toMatchObject({
      error: { message: 'Action card not found' },
    });
  });

  test('lets nothing leave that no card draws, and keeps emoji and joined letters whole', async () => {
    const cards = await startActionCards();
    await cards.connect('gmail', SENDS);
    // Shifts each letter into the block of Unicode tag characters, which draw nothing: "c" is 0x63
    // and becomes U+E0063. A reader of the card would not see this text, but a recipient's
    // software could read it.
    const unseen = String.fromCodePoint(...[...'codes'].map((letter) => 0xe0000 + letter.charCodeAt(0)));
    // Here the invisible characters do have a job: joiners hold the astronaut together, a tag
    // sequence makes the Scottish flag, and a zero-width non-joiner shapes the Persian word.
    // Dropping all characters of these kinds would break what the card shows.
    const shown = '👩🏽‍🚀 ❤️ 1️⃣ 🏴󠁧󠁢󠁳󠁣󠁴󠁿 می‌خواهم\tTea?';
    const card = await cards.draft('gmail_send', {
      ...NEW_MAIL,
      message: `${shown}🏴${unseen}\u{e007f}${unseen}\ufe01\u200c\ufe01\u200d\u202e`,
    });
    // The plain black flag stays and loses the tags behind it, since "codes" names no flag. The
    // loose joiners, the variation selectors and the direction override at the end go as well.
    expect(card.params).toMatchObject({ message: `${shown}🏴` });
    // A revision is cleaned like a draft. The hidden letters vanish from "Noon", the sup tag
    // becomes ², and a br at the end of a line or within a table cell is resolved. A br in the
    // middle of a sentence or inside backticks is text that the writer means, so it stays.
    const revision = {
      params: {
        message: `No${unseen}on, 60 m<sup>2</sup>?<br>\nA <br/> is missing\n| a <br/>b | \`<br>\` |`,
      },
    };
    await cards.revise(card, revision);
    expect((await cards.reread(card))?.params).toMatchObject({
      message: 'Noon, 60 m²?\nA <br/> is missing\n| a b | `<br>` |',
    });
  });

  // One row changes the content and the other the sender, because an approval covers both.
  test.each([{ params: { bcc: 'eve@example.com' } }, { accountSlug: 'gmail-2' }])(
    'sends nothing when %j lands after the approval',
    async (revision) => {
      const cards = await startActionCards();
      const gmail = await cards.connect('gmail', SENDS, TWO_ACCOUNTS);
      // This object remains as it was at the approval; the revision below changes only the stored
      // card. Passing it to execute lets the service compare the two and refuse when they differ.
      const approved = await cards.draft('gmail_send', NEW_MAIL, { accountSlug: 'gmail' });
      await cards.revise(approved, revision);

      expect(await cards.service.execute(approved.id, cards.workspaceId, approved)).toMatchObject({
        value: { sendError: { class: 'validation_rejected' } },
      });
      // The refusal has to come before the tool is called. An error reported after the mail had
      // left would be of no use.
      expect(gmail.argsOf('gmail_send_message')).toEqual([]);
    },
  );

  test('sends the signature that the page showed, also when it cannot be looked up again, and no other', async () => {
    const cards = await startActionCards();
    // Read on every call of the tool, so flipping it later makes the lookup fail for a card that
    // was drafted while it still worked.
    let isDown = false;
    const gmail = await cards.connect('gmail', {
      tools: {
        ...SENDS.tools,
        gmail_get_send_as_info() {
          if (isDown) throw new Error('Down');
          return { 'ada@example.com': { isDefault: true, html: '<b>Ada</b>' } };
        },
      },
    });
    const [shown, early] = [
      await cards.draft('gmail_send', NEW_MAIL),
      await cards.draft('gmail_send', NEW_MAIL),
    ];
    // Stands for a page that was sent before the signature had appeared on it. The empty string
    // counts as what the user saw, so the mail goes without one even though the lookup would still
    // answer.
    await cards.run(early, { action: 'send', params: { ...early.params, signature: '' } });
    isDown = true;
    // The lookup now throws, so the signature can only come from the params that the page sends
    // along. The early mail was sent first, which is why undefined comes first in the expected
    // list.
    await cards.run(shown, { action: 'send', params: shown.params });
    expect(gmail.argsOf('gmail_send_message').map(({ signature }) => signature)).toEqual([
      undefined,
      '<b>Ada</b>',
    ]);
  });

  test('sends nothing from another account than the one that the page showed', async () => {
    const cards = await startActionCards();
    const gmail = await cards.connect('gmail', SENDS, TWO_ACCOUNTS);
    const card = await cards.draft('gmail_send', NEW_MAIL, { accountSlug: 'gmail-2' });
    // The card is routed to gmail-2 while the page claims gmail. Neither side wins: the send is
    // rejected, and the user has to look again.
    expect(await cards.run(card, { action: 'send', params: NEW_MAIL, accountSlug: 'gmail' })).toMatchObject({
      data: { sendError: { class: 'validation_rejected' } },
    });
    expect(gmail.argsOf('gmail_send_message')).toEqual([]);
  });

  test('a page that has not seen a switch of account sends nothing, and does not bring the old sender back', async () => {
    const cards = await startActionCards();
    const gmail = await cards.connect('gmail', SENDS, TWO_ACCOUNTS);
    // The explicit sender belongs to the first account. It must not outlive the switch to the
    // second one.
    const stale = await cards.draft('gmail_send', { ...NEW_MAIL, sender: 'ada@example.com' });
    // Sends what the given copy of the card says, its account included, so the same helper can
    // play an outdated page and a current one.
    const send = (card: ActionCard, message: string) =>
      cards.run(card, {
        action: 'send',
        params: { ...card.params, message },
        accountSlug: card.accountSlug,
      });
    await cards.run(stale, { action: 'edit', field: 'accountSlug', value: 'gmail-2' });
    // The old copy still carries the slug gmail and the old sender. Were its params saved before
    // the check, the first account's address would return to the switched card.
    expect(await send(stale, 'One?')).toMatchObject({
      data: { sendError: { class: 'validation_rejected' } },
    });

    const switched = await cards.reread(stale);
    // An exact comparison, because what is absent matters: the sender is gone, the message is
    // still the drafted one and not "One?", and the mailbox is that of the new account.
    expect(switched?.params).toEqual({ ...NEW_MAIL, signature: '', mailbox: 'ada@work.example' });
    expect(switched && (await send(switched, 'Two?'))).toMatchObject({ data: { outcome: 'executed' } });
    expect(gmail.argsOf('gmail_send_message')).toEqual([
      {
        to: 'bo@example.com',
        subject: 'Lunch',
        body: 'Two?',
        from: { address: 'ada@work.example' },
      },
    ]);
  });

  test('a page that shows an answer to somebody else sends nothing, and leaves the card as the agent has revised it', async () => {
    const cards = await startActionCards();
    const gmail = await cards.connect('gmail', {
      tools: {
        ...SENDS.tools,
        gmail_get_recipients: ({ message_id }) => ({ from: `${message_id}@example.com` }),
      },
    });
    const stale = await cards.draft('gmail_send', REPLY);
    const destination = { mode: 'reply', messageId: 'm9' };
    await cards.revise(stale, { params: { destination } });
    // The page's params still point at the message that the draft answered. Sending them would
    // direct the text at somebody whom the agent has since replaced.
    expect(await cards.run(stale, { action: 'send', params: stale.params })).toMatchObject({
      data: { sendError: { class: 'validation_rejected' } },
    });
    // The rejected send must not write its params either, or the agent's new destination would be
    // lost without a word.
    expect((await cards.reread(stale))?.params).toMatchObject({
      destination,
      replyAddressees: 'm9@example.com',
    });
    expect(gmail.argsOf('gmail_send_message')).toEqual([]);
  });

  test('reports a refused account, a tool error, a dropped connection and a hang, and tells no session', async () => {
    let admitted = true;
    // The tool calls whatever this variable holds at that moment, so each step below swaps the
    // behaviour without connecting the app again.
    let send = (): unknown => Promise.reject(new Error('Quota'));
    const cards = await startActionCards();
    const gmail = await cards.connect('gmail', {
      admit: () => admitted,
      tools: { gmail_send_message: () => send() },
    });
    const card = await cards.draft('gmail_send', NEW_MAIL);
    const failure = (sendError: object) => ({ ok: true, data: { outcome: 'failed', sendError } });

    // The tool itself answered with an error, so it is certain that nothing was sent. The class
    // says so, and the card stays open for the next attempt.
    expect(await cards.run(card, { action: 'send' })).toEqual(
      failure({ class: 'vendor_rejected', message: 'Error: Quota' }),
    );
    admitted = false;
    expect(await cards.run(card, { action: 'send' })).toEqual(failure({ class: 'auth_revoked' }));
    admitted = true;

    // A promise that never settles leaves it open whether the message went out. The result is
    // therefore outcome_unknown and not a rejection.
    send = () => new Promise(() => {});
    // The same deps with a limit of 300 ms, so that the hang ends quickly. It is asked directly,
    // because cards.run goes to the service with the normal limit.
    const impatient = createActionCardService({
      ...cards.deps,
      integrations: createIntegrationRegistry([{ ...gmailSendIntegration, timeoutMs: 300 }]),
    });
    expect(await impatient.execute(card.id, cards.workspaceId)).toMatchObject({
      value: { sendError: { class: 'outcome_unknown' } },
    });
    // Each of these comes back as an ordinary answer and not as a thrown error, yet reports a
    // failure. Plain text is passed on unchanged, quotation marks included; from an object the
    // message is dug out of error, errors[0].message, error.message or title.
    for (const [answer, message] of [
      ['Error: the service is busy', 'Error: the service is busy'],
      ['❌ Could not send', '❌ Could not send'],
      ['"Error: busy"', '"Error: busy"'],
      [{ ok: false, error: 'busy' }, 'busy'],
      [{ errors: [{ message: 'busy' }] }, 'busy'],
      [{ error: { code: 7, message: 'busy' } }, 'busy'],
      [{ status: 404, title: 'No such chat' }, 'No such chat'],
    ]) {
      send = () => answer;
      expect(await cards.run(card, { action: 'send' })).toEqual(
        failure({ class: 'vendor_rejected', message }),
      );
    }
    // The connection closes while the call is under way, so the message may have left. The next
    // send meets a service that is already gone, and that one can be reported as a plain
    // rejection.
    send = () => gmail.close();
    expect(await cards.run(card, { action: 'send' })).toEqual(failure({ class: 'outcome_unknown' }));
    // Nothing has left for a service that is down.
    expect(await cards.run(card, { action: 'send' })).toEqual(
      failure({
        class: 'vendor_rejected',
        vendorCode: '502',
        message: expect.stringContaining('gmail did not answer'),
      }),
    );
    // No failure in this test ends the card: the user can still send or dismiss it, so there is no
    // resolution to tell a session.
    expect(cards.notices).toEqual([]);
  });

  test('says that the files are too large for an app that turns them down, and sends what fits', async () => {
    const cards = await startActionCards();
    const instagram = await cards.connect('instagram', { tools: { instagram_send_message: () => ({}) } });
    const destination = { mode: 'existing_chat', chatId: 'c1' };
    const card = await cards.draft('instagram_send', { destination, message: 'The red jug' });
    // Each photo is accepted on its own. Together they hold 5,600,000 bytes before any encoding,
    // and that is more than the app takes in one message.
    const photo = 'x'.repeat(2_800_000);
    const refs = [await attach(cards, card, newFile(), photo), await attach(cards, card, newFile(), photo)];
    expect(await cards.run(card, { action: 'send' })).toMatchObject({
      data: { sendError: { class: 'vendor_rejected', message: expect.stringContaining('smaller files') } },
    });
    // With one photo removed the same card goes out. The refusal was about the size of the whole
    // message and did not use up the card.
    await cards.run(card, { action: 'commitAttachment', op: 'remove', ref: refs[0] });
    expect(await cards.run(card, { action: 'send' })).toMatchObject({ data: { outcome: 'executed' } });
    expect(instagram.argsOf('instagram_send_message')).toMatchObject([{ attachments: [refs[1]] }]);
  });

  test('waits for a message whose files take long to get over a slow line', async () => {
    const cards = await startActionCards();
    // The test decides when the tool answers, so the send stays in flight while the clock is
    // moved.
    const arrival = Promise.withResolvers<object>();
    const slack = await cards.connect('slack', { tools: { slack_send_message: () => arrival.promise } });
    const destination = { mode: 'existing_chat', chatId: 'C1' };
    const card = await cards.draft('slack_send', { destination, message: 'The plans' });
    await attach(cards, card, newFile('plans.pdf'), 'x'.repeat(2_500_000));
    // Only these two functions are replaced, and only after the large file has been attached, so
    // reading, staging and network traffic run as usual. The hook restores them even when an
    // expectation fails.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    const sent = cards.run(card, { action: 'send' });
    // Time may only be moved once the call has reached the tool. Moved earlier, it would pass
    // before the limit on the call had begun to run.
    await vi.waitFor(() => expect(slack.argsOf('slack_send_message')).toHaveLength(1), WAIT);
    // 70 seconds without an answer would end as outcome_unknown if the limit took no account of
    // the 2,500,000 bytes that have to be uploaded.
    vi.advanceTimersByTime(70_000);
    arrival.resolve({ ts: '1.2' });
    expect(await sent).toMatchObject({ data: { outcome: 'executed' } });
  });

  describe('whose ending is still to be told', () => {
    /** A run of the application. By its clock, a card that is on its way looks like one that a crash has left behind. */
    const startRun = (cards: Cards, isDown: (path: string, init?: RequestInit) => boolean) =>
      createActionCardService({
        ...cards.deps,
        // Two minutes ahead of the real time, so a card that was marked as executing just now
        // already counts as abandoned.
        clock: () => new Date(Date.now() + 120_000),
        async backendFetch(path, init) {
          // A refused request never reaches the real fake backend, so nothing of it is stored.
          if (isDown(path, init)) return new Response(null, { status: 503 });
          // Recording a success takes 100 ms longer, which gives a second reconcile or a quit the
          // time to overlap with it.
          if (String(init?.body).includes('"executed"')) await sleep(100);
          return cards.deps.backendFetch(path, init);
        },
      });

    test('is refused a second send, and told after a restart, once', async () => {
      const cards = await startActionCards();
      const gmail = await cards.connect('gmail', SENDS);
      const card = await cards.draft('gmail_send', NEW_MAIL);
      // In this run the mail leaves but its success cannot be recorded: every request whose body
      // contains "executed" is answered with 503.
      const first = startRun(cards, (_, init) => String(init?.body).includes('"executed"'));
      const send = (service: typeof first) =>
        createActionCardsResource({ actionCardService: service }).run({
          ...cards.fromWindow,
          id: card.id,
          action: 'send',
        });
      // The user is told that the mail went out, because it did. isUnrecorded marks that the
      // backend does not know it yet.
      expect(await send(first)).toMatchObject({ data: { outcome: 'executed', isUnrecorded: true } });

      let refusal = true;
      const second = startRun(cards, (_, init) => refusal && init?.method === 'POST');
      // The second service has no memory of the send and cannot record it either, since all its
      // POSTs fail. It must still refuse, or the mail would go out twice.
      for (const service of [first, second])
        expect(await send(service)).toMatchObject({
          error: { message: expect.stringContaining('sent already') },
        });
      expect(cards.notices).toEqual([]);
      refusal = false;
      const reconcile = () => second.ensureReconciled(cards.workspaceId);
      // Two reconciles at once find the same unrecorded ending. One of them has to leave the
      // notice to the other, as the single entry below shows.
      await Promise.all([reconcile(), reconcile()]);
      expect((await cards.reread(card))?.status).toBe('executed');
      expect(cards.notices).toMatchObject([{ cardId: card.id, resolution: 'executed' }]);

      // A third run finds the ending both recorded and told. The counts cover the whole story: one
      // notice and one mail over three runs.
      await startRun(cards, () => false).ensureReconciled(cards.workspaceId);
      expect([cards.notices.length, gmail.argsOf('gmail_send_message').length]).toEqual([1, 1]);
    });

    test('is waited for by a quit, and told by the next run', async () => {
      const cards = await startActionCards();
      await cards.connect('gmail', SENDS);
      const card = await cards.draft('gmail_send', NEW_MAIL);
      const quitting = createActionCardService({
        ...cards.deps,
        // The session never takes the notice. A quit must not hang on it, yet the notice must not
        // get lost either.
        dispatchActionCardResolution: () => new Promise(() => {}),
      });
      const send = { ...cards.fromWindow, id: card.id, action: 'send', params: NEW_MAIL } as const;
      void createActionCardsResource({ actionCardService: quitting }).run(send);
      // Lets the send that was just started get under way, so that finishWork has something to
      // wait for. The send is deliberately not awaited, as a quitting application would not do so.
      await nextTask();
      await quitting.finishWork();
      expect((await cards.reread(card))?.status).toBe('executed');
      const quitAt = Date.now();
      await sleep(5);
      await startRun(cards, () => false).ensureReconciled(cards.workspaceId);
      expect(cards.notices).toMatchObject([
        { cardId: card.id, resolution: 'executed', awaitedReplyNote: expect.stringContaining('is armed') },
      ]);
      // The notice carries the time of the send and not that of the telling. The run that tells it
      // has a clock two minutes ahead, so a time taken there would lie far beyond quitAt.
      expect(cards.notices[0]!.sentAt).toBeLessThanOrEqual(quitAt);
    });

    test('can be sent again when it failed, after the backend has caught up', async () => {
      const cards = await startActionCards();
      // One switch for two faults: while it is on, the tool rejects the mail and the backend
      // refuses to record that failure.
      let isFailing = true;
      const gmail = await cards.connect('gmail', {
        tools: { gmail_send_message: () => (isFailing ? Promise.reject(new Error('Quota')) : { id: 'm2' }) },
      });
      const card = await cards.draft('gmail_send', NEW_MAIL);
      const service = startRun(cards, (_, init) => isFailing && String(init?.body).includes('"failed"'));
      const resource = createActionCardsResource({ actionCardService: service });
      const send = () =>
        resource.run({
          ...cards.fromWindow,
          id: card.id,
          action: 'send',
          params: { ...NEW_MAIL, message: 'Two?' },
        });
      expect(await send()).toMatchObject({ data: { outcome: 'failed' } });
      isFailing = false;
      // The failure of the first attempt is known to this service but not to the backend, where
      // the card still looks as if it were on its way. That has to be settled before the card can
      // be sent anew.
      expect(await send()).toMatchObject({ data: { outcome: 'executed' } });
      // Two calls are right here, because the first one was rejected and sent nothing.
      expect([(await cards.reread(card))?.status, gmail.argsOf('gmail_send_message').length]).toEqual([
        'executed',
        2,
      ]);
    });
  });

  // The tool has already run by the time its answer can be held against the schema. Reporting a
  // failure then would invite the user to send the same mail twice.
  test('a send counts although its answer breaks the schema that its tool declares', async () => {
    const cards = await startActionCards();
    await cards.connect('gmail', { ...SENDS, outputSchema: { type: 'object' } });
    const card = await cards.draft('gmail_send', NEW_MAIL);
    expect(await cards.run(card, { action: 'send' })).toMatchObject({ data: { outcome: 'executed' } });
  });

  test('a create whose answer is lost is retried, and makes one card', async () => {
    const cards = await startActionCards();
    await cards.connect('gmail');
    let lost = 0;
    const service = createActionCardService({
      ...cards.deps,
      async backendFetch(path, init) {
        // The request goes through first and the card is stored; only the answer is then replaced
        // by a 503. lost is counted for POSTs alone, so the retry gets its real answer.
        const response = await cards.deps.backendFetch(path, init);
        return init?.method === 'POST' && lost++ === 0 ? new Response(null, { status: 503 }) : response;
      },
    });
    const created = await service.create({
      workspaceId: cards.workspaceId,
      sessionId: null,
      kind: 'gmail_send',
      agentParams: NEW_MAIL,
    });
    expect(created.ok).toBe(true);
    // The array must match in length too, so a second card made by the retry would fail here.
    expect(await service.list(cards)).toMatchObject({ value: [{ status: 'pending' }] });
  });

  test.each([
    ['long ago', 120_000],
    ['a moment before its time is up', 89_500],
  ])('a card that a crash left executing %s ends unconfirmed', async (_, ageMs) => {
    // The clock runs on from its offset. In the second row the card is still just too young when
    // the reconcile starts, and comes of age while the poll below waits.
    const cards = await startActionCards({ clock: () => new Date(Date.now() + ageMs) });
    await cards.connect('gmail');
    const card = await cards.draft('gmail_send', NEW_MAIL);
    // Writes the status straight to the backend, which leaves what a crash leaves: a card marked
    // as executing with no send behind it.
    await cards.backend.send('POST', `/api/v1/action-cards/${ActionCardId.uuid(card.id)}/status`, {
      workspaceId: cards.backend.workspaceId,
      payload: { status: 'executing' },
    });
    // Until it is settled whether the message left, the card cannot be dismissed as though it had
    // not.
    expect(await cards.run(card, { action: 'dismiss' })).toMatchObject({ ok: false });

    // Called a single time. For the card that is not yet old enough, the service has to come back
    // to it by itself.
    await cards.service.ensureReconciled(cards.workspaceId);
    await vi.waitFor(
      async () =>
        expect(await cards.reread(card)).toMatchObject({
          status: 'failed',
          sendError: { class: 'outcome_unknown' },
        }),
      WAIT,
    );
  });
});

test('a file that has changed since it was attached goes as the user says, also after a restart, and as it was once it is gone', async () => {
  const cards = await startActionCards();
  const gmail = await cards.connect('gmail', SENDS);
  const card = await cards.draft('gmail_send', NEW_MAIL);
  const [corrected, gone] = [newFile(), newFile('menü 2.txt')];
  const attachments = [await attach(cards, card, corrected), await attach(cards, card, gone)];
  // One byte less than the size that the last test sees refused, and the card holds a second file
  // besides. The new content cannot go along, so the send below is refused.
  writeFileSync(corrected, 'x'.repeat(2_621_440));
  rmSync(gone);

  // Plays the restart: which content was attached must be found through cards.deps.
  const actionCardService = createActionCardService(cards.deps);
  const listChanged = async () => {
    const { id: actionCardId, workspaceId } = card;
    const rpcs = createActionCardRpcs({ actionCardService });
    return rpcs['actionCards.listChangedFiles']({ actionCardId, workspaceId });
  };
  const send = (withChangedFiles: boolean, { id } = card, files = attachments) =>
    createActionCardsResource({ actionCardService }).run({
      ...cards.fromWindow,
      ...{ id, action: 'send', params: { ...NEW_MAIL, attachments: files }, withChangedFiles },
    });
  // Only the rewritten file is listed. The deleted one has no newer content to offer, so there is
  // nothing to ask the user about it.
  expect(await listChanged()).toEqual({
    ok: true,
    data: { names: ['menü 1.txt'], forOthers: [] },
  });
  expect(await send(true)).toMatchObject({
    error: { message: expect.stringContaining('has changed since') },
  });
  // The refused send leaves the original refs on the card, so the user can still choose to send
  // the files as they were attached.
  expect((await cards.reread(card))?.params).toMatchObject({ attachments });
  writeFileSync(corrected, 'stew');
  // With withChangedFiles the first file goes as it is on the disk, "stew". The second no longer
  // exists there and goes as it was attached, "soup".
  expect(await send(true)).toMatchObject({ data: { outcome: 'executed' } });

  const form = newFile();
  const other = await cards.draft('gmail_send', NEW_MAIL);
  const filledIn = [await attach(cards, other, form)];
  const scan = newFile('Scan.pdf');
  // The same path is attached twice with different content in between. Both versions have to
  // arrive, although the disk holds only "Page two" by the time of the send.
  for (const page of ['Page 1', 'Page two']) filledIn.push(await attach(cards, other, scan, page));
  // As a program does that syncs files.
  const rounded = Math.round(statSync(form).mtimeMs) / 1000;
  // Cuts the modification time to whole milliseconds and leaves the bytes alone. A new time by
  // itself must not make the file count as changed, and neither may "Page 1", whose path now holds
  // the later page.
  utimesSync(form, rounded, rounded);
  expect(await cards.service.listChangedFiles(other)).toMatchObject({ names: [] });
  writeFileSync(form, 'For somebody else');
  // The form was overwritten after it was attached. With withChangedFiles off, the attached bytes
  // go out, "soup", and what was written for somebody else stays here.
  expect(await send(false, other, filledIn)).toMatchObject({ data: { outcome: 'executed' } });
  expect(gmail.argsOf('gmail_send_message')).toMatchObject([
    { attachments: [{ contentBase64: btoa('stew') }, { contentBase64: btoa('soup') }] },
    { attachments: ['soup', 'Page 1', 'Page two'].map((content) => ({ contentBase64: btoa(content) })) },
  ]);
});

test('the agent hears of a file on its draft, which is asked about once that goes to somebody else', async () => {
  const cards = await startActionCards();
  await cards.connect('gmail', SENDS);
  const card = await cards.draft('gmail_send', NEW_MAIL);
  const path = newFile();
  const wrong = await attach(cards, card, newFile('old.txt'));
  await attach(cards, card, path);
  await cards.run(card, { action: 'commitAttachment', op: 'remove', ref: wrong });
  // A file that the user added and took away again leaves no trace: only the path that is still on
  // the card is named.
  expect(cards.service.listUserChanges()).toMatchObject([{ fields: [`attachments (${quoteName(path)})`] }]);
  const forOthers = async () => (await cards.service.listChangedFiles(card)).forOthers;
  const revise = (destination: object) =>
    cards.service.updateParams(card.id, cards.workspaceId, {
      params: { destination: { ...NEW_MAIL.destination, ...destination } },
    });
  // A new subject and a display name in front of the address leave the recipient the same person,
  // so there is no question to ask.
  await revise({ subject: 'Our offer', to: 'Bo Berg <bo@example.com>' });
  expect(await forOthers()).toEqual([]);
  // Now the address itself differs. The user attached the file for Bo, so it is named as one that
  // would go to others.
  await revise({ to: 'adaeze@example.com' });
  expect(await forOthers()).toEqual(['menü 1.txt']);
});

test('the agent changes or withdraws what the user has put on a card only after it was told of it', async () => {
  const cards = await startActionCards();
  await cards.connect('gmail', SENDS, TWO_ACCOUNTS);
  const card = await cards.draft('gmail_send', NEW_MAIL, { accountSlug: 'gmail' });
  await cards.run(card, { action: 'edit', field: 'accountSlug', value: 'gmail-2' });
  await cards.run(card, { action: 'saveTyped', typed: { message: 'For 700 euros' } });
  const path = newFile();
  await attach(cards, card, path);

  // The application starts again.
  const service = createActionCardService(cards.deps);
  const revise = (revision: object) => service.updateParams(card.id, cards.workspaceId, revision);
  const withdraw = (seen?: string) => service.withdraw(card.id, cards.workspaceId, seen);
  // A refusal tells the agent what the card says now and hands over a mark. Only a call that
  // brings the mark back proves that the agent has read it.
  const refusal = (says: object) => ({ error: { kind: 'changed_by_user', says, mark: expect.any(String) } });
  const markOf = (answer: object) => JSON.parse(JSON.stringify(answer)).error.mark as string;
  // The user has not touched the bcc, so this passes without a mark in spite of the other changes
  // on the card.
  expect(await revise({ params: { bcc: 'di@example.com' } })).toMatchObject({ ok: true });
  // Lists everything the user has put on the card, not just the message that the revision wanted
  // to replace.
  const says = { message: 'For 700 euros', accountSlug: 'gmail-2', attachments: [path] };
  const refused = await revise({ params: { message: 'For 900 euros' } });
  expect(refused).toEqual({ ok: false, ...refusal(says) });
  // Written before the first answer was read.
  expect(await revise({ params: { sender: 'ada@example.com' } })).toMatchObject(refusal(says));
  // Both refusals left the card alone. The sender was refused because it would have undone the
  // switch to gmail-2, even though the user never edited that field.
  expect(await cards.reread(card)).toMatchObject({
    accountSlug: 'gmail-2',
    params: { message: 'For 700 euros' },
  });

  const seen = markOf(refused);
  expect(await revise({ params: { message: '700 euros' }, seen })).toMatchObject({ ok: true });
  // Typed after the mark was handed out, so the mark no longer covers all that the user has put on
  // the card.
  await service.saveTyped(card.id, cards.workspaceId, { message: '700 euros, Ada' });
  const kept = await withdraw(seen);
  expect(kept).toMatchObject(refusal({ message: '700 euros, Ada' }));
  // The refusal of the withdrawal brought a fresh mark, which covers the latest text. With it the
  // card may go.
  expect(await withdraw(markOf(kept))).toMatchObject({ value: { status: 'dismissed' } });
});

test('the agent can revise a mail from which the user has just taken the recipient', async () => {
  const cards = await startActionCards();
  await cards.connect('gmail');
  const card = await cards.draft('gmail_send', NEW_MAIL);
  const destination = { ...NEW_MAIL.destination, to: '' };
  // An empty recipient cannot be sent, but it is a normal state while somebody is typing, so it is
  // saved.
  await cards.run(card, { action: 'saveTyped', typed: { destination } });
  expect(await cards.revise(card, { params: { message: 'At one?' } })).toMatchObject({ ok: true });
  expect(await cards.reread(card)).toMatchObject({ params: { destination, message: 'At one?' } });
  // The leniency is for what the user left unfinished. A value of the wrong type from the agent is
  // still turned down.
  expect(await cards.revise(card, { params: { cc: 7 } })).toMatchObject({
    error: { kind: 'validation_failed' },
  });
});

test('what the user types stands over a revision that comes at that moment, and the agent is told what the card says', async () => {
  const cards = await startActionCards();
  await cards.connect('gmail');
  const card = await cards.draft('gmail_send', NEW_MAIL);
  await cards.revise(card, { params: { message: 'At one?', bcc: 'di@example.com' } });
  // The page saves only the field that was typed in. The user's message therefore replaces the
  // agent's, while the bcc from the same revision stays.
  await cards.run(card, { action: 'saveTyped', typed: { message: 'Noon? Ada' } });
  expect(await cards.reread(card)).toMatchObject({
    params: { message: 'Noon? Ada', bcc: 'di@example.com' },
  });
  expect(await cards.revise(card, { params: { message: 'At one?' } })).toMatchObject({
    error: { kind: 'changed_by_user', says: { message: 'Noon? Ada' } },
  });
});

describe('a parked card', () => {
  async function park() {
    const cards = await startActionCards();
    await cards.connect('gmail', {}, TWO_ACCOUNTS);
    // Index 1 is the account gmail-2, to which the card below is routed. This has to come before
    // the draft, as the account's state decides whether the card starts out parked.
    cards.setAccountState('gmail', 1, 'auth_required');
    const card = await cards.draft('gmail_send', NEW_MAIL, { accountSlug: 'gmail-2' });
    expect(card.status).toBe('awaiting_auth');
    return { cards, card };
  }

  test('turns pending with its attachments once the account is back', async () => {
    const { cards, card } = await park();
    const ref = await attach(cards, card);
    // A reconcile while the account is still signed out must not release the card.
    await cards.service.ensureReconciled(cards.workspaceId);
    expect((await cards.reread(card))?.status).toBe('awaiting_auth');
    // A degraded account is good enough to release the card; it does not have to be in perfect
    // order.
    cards.setAccountState('gmail', 1, 'degraded');
    // Listing the cards sets off the release but does not wait for it, hence the poll.
    await cards.resource.list(cards.fromWindow);
    await vi.waitFor(
      async () =>
        expect(await cards.reread(card)).toMatchObject({
          status: 'pending',
          params: { attachments: [ref] },
        }),
      WAIT,
    );
  });

  test('is released by a switch to a connected account, but not by a new destination', async () => {
    const { cards, card } = await park();
    const edit = (field: string, value: unknown) => cards.run(card, { action: 'edit', field, value });
    // The edit is accepted and saved, but the account is still the one that needs a sign-in. Only
    // the account decides about parking, in both directions, as the two edits after this show.
    expect(await edit('destination', NEW_MAIL.destination)).toMatchObject({
      data: { status: 'awaiting_auth' },
    });
    expect(await edit('accountSlug', 'gmail')).toMatchObject({
      data: { status: 'pending', accountSlug: 'gmail' },
    });
    expect(await edit('accountSlug', 'gmail-2')).toMatchObject({ data: { status: 'awaiting_auth' } });
  });

  test('keeps the warning of a send that may have gone out until it is sent again', async () => {
    const cards = await startActionCards();
    let isDown = true;
    const gmail_send_message = () => {
      // This text does not say whether the mail left, unlike the "Quota" error above, so the send
      // ends as outcome_unknown.
      if (isDown) throw new Error('Something went wrong');
    };
    await cards.connect('gmail', { tools: { gmail_send_message } }, TWO_ACCOUNTS);
    const card = await cards.draft('gmail_send', NEW_MAIL, { accountSlug: 'gmail' });
    await cards.run(card, { action: 'send' });
    cards.setAccountState('gmail', 1, 'auth_required');
    // Parks the card and releases it again. Both steps change the status, and neither may wipe the
    // warning, or the user could send a second copy unawares.
    for (const [value, status] of [
      ['gmail-2', 'awaiting_auth'],
      ['gmail', 'pending'],
    ]) {
      await cards.run(card, { action: 'edit', field: 'accountSlug', value });
      expect(await cards.reread(card)).toMatchObject({
        status,
        sendError: { class: 'outcome_unknown' },
      });
    }
    isDown = false;
    await cards.run(card, { action: 'send' });
    expect(await cards.reread(card)).toMatchObject({ status: 'executed', sendError: null });
  });

  test('waits for its app while that is disconnected to be connected anew, and is then made ready', async () => {
    const cards = await startActionCards();
    // The message went to the user and to Cy. A reply should therefore copy in Cy and leave out
    // the user's own address.
    const gmail_get_recipients = () => ({ from: 'bo@example.com', to: 'ada@example.com, cy@example.com' });
    await cards.connect('gmail', { tools: { gmail_get_recipients } });
    cards.setAccountState('gmail', 0, 'auth_required');
    const card = await cards.draft('gmail_send', REPLY);
    const app = { workspaceId: cards.backend.workspaceId, slug: 'gmail' };
    // Without an accountIndex the whole app is disconnected. The card goes on waiting, as the app
    // may be connected again.
    await cards.backend.send('POST', '/api/v1/disconnect', app);
    await cards.service.resolveAwaitingAuth(cards.workspaceId);
    expect((await cards.reread(card))?.status).toBe('awaiting_auth');
    const selfIdentifiers = ['ada@new.example', 'ada@example.com'];
    await cards.backend.send('POST', '/api/v1/connect', { ...app, selfIdentifiers });
    await cards.service.resolveAwaitingAuth(cards.workspaceId);
    expect(await cards.reread(card)).toMatchObject({
      status: 'pending',
      params: { cc: 'cy@example.com', mailbox: 'ada@example.com' },
    });
  });

  test('fails when its account is gone', async () => {
    const { cards, card } = await park();
    // Removes one account and leaves the app connected with the other. Nothing can bring this
    // card's account back, so it fails instead of waiting.
    await cards.backend.send('POST', '/api/v1/disconnect', {
      workspaceId: cards.backend.workspaceId,
      slug: 'gmail',
      accountIndex: 1,
    });
    await cards.service.resolveAwaitingAuth(cards.workspaceId);
    expect((await cards.reread(card))?.sendError).toMatchObject({
      reason: 'The card was routed to account "gmail-2" but it no longer exists.',
    });
  });
});

test('the late signature does not undo an edit made between its read and its write', async () => {
  const cards = await startActionCards();
  // Both accounts have the same address, so the one signature that the tool returns fits the card
  // before and after the switch.
  await cards.connect(
    'gmail',
    { tools: { gmail_get_send_as_info: () => ({ 'a@b.c': { isDefault: true, html: 'Ada' } }) } },
    ['a@b.c', 'a@b.c'],
  );
  const card = await cards.draft('gmail_send', NEW_MAIL, { accountSlug: 'gmail' });
  const userEdit = Promise.withResolvers<unknown>();
  let reads = 0;
  const service = createActionCardService({
    ...cards.deps,
    async backendFetch(path, init) {
      // The answer is fetched before the user's edit begins, so the caller receives a card that is
      // already out of date. Writing the signature together with that old message would undo the
      // edit.
      const response = await cards.deps.backendFetch(path, init);
      const isPatchRead = path.includes('statuses=') && ++reads === 2;
      // Resolving with the promise of the save makes the wait for userEdit last until the save is
      // done, and not just until it has begun.
      if (isPatchRead)
        userEdit.resolve(
          service.saveApproval(card.id, cards.workspaceId, { params: { ...NEW_MAIL, message: 'Mine' } }),
        );
      return response;
    },
  });
  await service.editCard(card.id, cards.workspaceId, { field: 'accountSlug', value: 'gmail-2' });
  await userEdit.promise;
  expect((await cards.reread(card))?.params.message).toBe('Mine');
});

test('a double dismissal tells the session once, without waking it', async () => {
  const cards = await startActionCards();
  await cards.connect('gmail');
  const card = await cards.draft('gmail_send', NEW_MAIL);
  // The second dismissal may meet a card that the first has already closed. The array below has
  // one entry, so it adds no notice.
  await Promise.all([cards.run(card, { action: 'dismiss' }), cards.run(card, { action: 'dismiss' })]);
  const content = { message: NEW_MAIL.message };
  await expect
    .poll(() => cards.notices)
    .toMatchObject([{ resolution: 'dismissed', wakesAgent: false, content }]);
});

test('the session hears of a change of account, and of a dismissed card that may have gone out', async () => {
  const cards = await startActionCards();
  const gmail_send_message = () => Promise.reject(new Error('fetch failed'));
  await cards.connect('gmail', { tools: { gmail_send_message } }, TWO_ACCOUNTS);
  const card = await cards.draft('gmail_send', NEW_MAIL, { accountSlug: 'gmail' });
  await cards.run(card, { action: 'edit', field: 'accountSlug', value: 'gmail-2' });
  // The rejection leaves the ending open. The card can still be dismissed afterwards, but the
  // notice has to say isUnconfirmed, so that the agent does not take the mail for unsent.
  await cards.run(card, { action: 'send' });
  await cards.run(card, { action: 'dismiss' });
  await expect
    .poll(() => cards.notices)
    .toMatchObject([{ resolution: 'dismissed', isUnconfirmed: true, changedByUser: ['account to gmail-2'] }]);
});

test('a sent card is watched until the watch is cancelled, and a backend that reads no inbox says so', async () => {
  // This setting is shared by the whole module and not tied to the cards of one test, so it is
  // reset even when the test fails.
  setMissingBackendFeatures(['replyDetection']);
  onTestFinished(() => void setMissingBackendFeatures([]));
  const cards = await startActionCards();
  await cards.connect('gmail', SENDS);
  const card = await cards.draft('gmail_send', NEW_MAIL);
  await cards.run(card, { action: 'send' });
  // The watch is set up all the same. The note is what tells the agent that a reply will not be
  // noticed by itself.
  await expect.poll(() => cards.notices[0]?.awaitedReplyNote, WAIT).toContain('not noticed');
  const watchers = () => createAwaitedRepliesResource(cards.deps).list(cards.fromWindow);

  expect(await watchers()).toMatchObject({
    data: [{ sessionId: 'session-1', sourceLabel: 'Gmail · bo@example.com - Lunch' }],
  });
  expect(await cards.run(card, { action: 'cancelAwaitedReply' })).toMatchObject({ data: { canceled: true } });
  // Cancelling again is no error; it reports that there was nothing left to cancel.
  expect(await cards.run(card, { action: 'cancelAwaitedReply' })).toMatchObject({
    data: { canceled: false },
  });
  expect(await watchers()).toEqual({ ok: true, data: [] });
});

// The two ends of the range: an empty file counts as unreadable, and 2.5 MiB is 2.5 × 1,048,576 =
// 2,621,440 bytes, so the second row is one byte over. The content is plain ASCII, which makes its
// length equal to the file's size.
test.each([
  [0, 'This file could not be read.'],
  [2_621_441, 'Attachment exceeds the size limit.'],
])('refuses to stage a file of %i bytes', async (size, message) => {
  const cards = await startActionCards();
  await cards.connect('gmail');
  const card = await cards.draft('gmail_send', NEW_MAIL);
  expect(await stage(cards, card, 'x'.repeat(size))).toMatchObject({
    error: { category: 'input_invalid', message },
  });
});
