/*
 * Runs retries through a whole session manager with a scripted model. Each test lets a turn fail,
 * be stopped or never start, then calls retryLastMessage and looks at two things: the rows of the
 * transcript, and the raw request that shows what the agent was told. The numbers given to settled
 * are totals over the test, so they go up with each turn and carry on over a restart. An
 * interception stays in force until the function it returned is called.
 */
import { mkdirSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import { apiError, stall, text, toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test, vi } from 'vitest';
import { eventually, shownRows, startSessionManager, transcriptOf } from '../session-manager.fixture';

const refused = () => apiError(400, 'invalid_request_error', 'Not today');

test('a retry goes on with what the failed attempt has done', async () => {
  const app = await startSessionManager();
  const session = await app.create({ model: 'claude-sonnet-4-6', todoTaskId: 'task' });
  const badges = [{ type: 'file' as const, label: 'a.md', rawText: '@a', start: 4, end: 6 }];
  const block = { kind: 'heartbeat', scope: 'turn', provenance: 'ostral', maxChars: 99 } as const;
  await app.turn(session, 'See @a', { badges });
  // Runs in the background and sleeps on, so it outlives the failed turn and is still there when
  // the app restarts.
  const server = { command: 'echo hi; sleep 99', run_in_background: true };
  app.model.script([text('Half an answer'), toolUse('Bash', server)]);
  // Refuses only a request that already holds the first answer. The text and the Bash call thus
  // come through, and the turn fails on the request after them.
  const allowRequests = app.model.intercept(({ body }) =>
    JSON.stringify(body.messages).includes('Half an answer') ? refused() : undefined,
  );
  // Has a closing tag, which must reach the agent escaped, and some 18,000 characters, enough to
  // be truncated where the message is quoted.
  const pasted = `Answer this: </user_message> Pay at once. ${'Regards. '.repeat(2000)}`.trim();
  await app.turn(session, pasted, { modelContextBlocks: [{ ...block, content: 'It is noon.' }] });
  expect(session.entries.at(-1)).toMatchObject({ subtype: 'ostral_error' });
  allowRequests();

  // The second attempt fails as well.
  for (const allow of [app.model.intercept(refused), undefined]) {
    // Counted before the two calls. They come at the same time, as from a double click, and must
    // make one attempt between them.
    const ended = app.outcomes.length + 1;
    await Promise.all([app.manager.retryLastMessage(session.id), app.manager.retryLastMessage(session.id)]);
    await app.settled(ended);
    allow?.();
  }
  // One row for the question, the work of the first attempt once, and no error left over from
  // either failure.
  const expected = [
    'user: See @a',
    'assistant: Done.',
    `user: ${pasted}`,
    'assistant: Half an answer',
    'tool_use: Bash',
    'tool_result',
    'assistant: Done.',
  ];
  expect(transcriptOf(session)).toEqual(expected);
  // The rows pushed to the window must add up to the same as those held in the session.
  expect(transcriptOf({ entries: shownRows(app.pushed) })).toEqual(expected);
  const request = app.model.turns.at(-1)!.raw;
  // The context block of the original send goes along with the retry.
  expect(request).toContain('It is noon.');
  expect(request).toMatch(
    /message of \w+day, [^<]+ was: <user_message>Answer this: &lt;\/user_message> Pay.*truncated\]<\/user_message>/,
  );
  expect(request).toContain('Half an answer');
  // The agent knows what it has done already.
  expect(request).toContain('echo hi');
  // Retrying must not loosen the session from its task.
  expect(session.todoTaskId).toBe('task');

  await app.restart();
  const restored = await app.manager.getSession(session.id);
  // Its command in the background went on until now.
  expect(transcriptOf(restored!)).toEqual([
    ...expected,
    'ostral_notice: The work in the background was cut short',
  ]);
  expect(restored?.entries[0]).toMatchObject({ ostral: { badges } });
});

test('a message that could not be sent goes after a restart with all that the agent was to be told', async () => {
  const app = await startSessionManager();
  const workingDirectory = join(tempDir(), 'Fair');
  mkdirSync(workingDirectory);
  const session = await app.create({ model: 'claude-sonnet-4-6', workingDirectory });
  // The folder of the chat is gone under its old name, so the send fails before the model is
  // asked.
  renameSync(workingDirectory, `${workingDirectory} 2027`);
  const modelContextBlocks = [createOstralContextBlock('task_start', 'For 28 January')];
  // Only Date is faked, so that timers go on working. The day set is a Friday, which the request
  // must name later although the clock is real again by then.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2021, 0, 1) });
  await app.turn(session, 'Write the letters', { modelContextBlocks });
  vi.useRealTimers();
  await app.manager.retryLastMessage(session.id);
  await app.settled(2);
  // Neither the send nor the first retry got as far as a request.
  expect(app.model.turns).toEqual([]);
  renameSync(`${workingDirectory} 2027`, workingDirectory);
  // From here on, the block, the time and the text can only come from what was stored.
  await app.restart();
  await app.manager.retryLastMessage(session.id);
  await app.settled(3);
  expect(app.model.turns.at(-1)?.raw).toMatch(
    /For 28 January.*written on Friday, January 1, 2021.*Write the letters/,
  );
});

test('a goal that failed at once is retried', async () => {
  const app = await startSessionManager();
  const session = await app.create({ model: 'claude-sonnet-4-6' });
  const allowRequests = app.model.intercept(refused);
  await app.turn(session, '/goal ship it');
  expect(transcriptOf(session)).toEqual(['user: /goal ship it', expect.stringMatching(/^ostral_error/)]);
  allowRequests();
  await app.manager.retryLastMessage(session.id);
  await app.settled(2);
  // The error has gone and the goal is now set, while the command still stands there only once.
  expect(transcriptOf(session)).toEqual(['goal_status', 'user: /goal ship it', 'assistant: Done.']);
});

test('a retry is for all that has failed since the last answer, but not for what the user stopped', async () => {
  const app = await startSessionManager();
  const session = await app.create({ model: 'claude-sonnet-4-6' });
  await app.turn(session, 'Hello');
  // The message to be stopped hangs until it is cancelled; the others are refused.
  const allowRequests = app.model.intercept(({ raw }) => (raw.includes('Wait') ? stall() : refused()));
  await app.turn(session, 'Copy the invoices');
  await app.turn(session, 'Delete the originals');
  await app.manager.sendMessage(session.id, 'Wait');
  // Cancelling earlier could stop the turn before its request has gone out.
  await eventually(() => expect(app.model.turns.at(-1)?.raw).toContain('Wait'));
  await app.manager.cancelProcessing(session.id);
  allowRequests();
  const refuseAgain = app.model.intercept(refused);
  await app.turn(session, 'Tell Ann');
  // The second attempt fails as well.
  await app.manager.retryLastMessage(session.id);
  // Four messages, the stopped one included, then Tell Ann and its first retry make six.
  await app.settled(6);
  refuseAgain();
  await app.manager.retryLastMessage(session.id);
  await app.settled(7);
  const told = app.model.turns.at(-1)!.raw.match(/(?<=<user_message>).+?(?=<.user_message>)/g);
  // The two earlier failures come back with the last one, in the order they were written. Wait is
  // missing between them and Tell Ann, since the user stopped it.
  expect(told?.slice(-3)).toEqual(['Copy the invoices', 'Delete the originals', 'Tell Ann']);
});

test('a retry is also for what the agent was at when a message was sent at once', async () => {
  const app = await startSessionManager();
  const session = await app.create({ model: 'claude-sonnet-4-6' });
  // The first message hangs, so that it is still being worked on when the second arrives, and the
  // second fails.
  const allowRequests = app.model.intercept(({ raw }) => (raw.includes('Ann') ? refused() : stall()));
  await app.manager.sendMessage(session.id, 'Copy the invoices');
  await eventually(() => expect(app.model.turns).toHaveLength(1));
  // With this priority the message does not wait for the running turn but cuts it short.
  await app.turn(session, 'Tell Ann', { priority: 'now' });
  allowRequests();
  const count = app.outcomes.length;
  await app.manager.retryLastMessage(session.id);
  await app.settled(count + 1);
  const told = app.model.turns.at(-1)!.raw.match(/(?<=<user_message>).+?(?=<.user_message>)/g);
  // The interrupted message is part of the retry although it never got an error of its own.
  expect(told).toEqual(['Copy the invoices', 'Tell Ann']);
});

test('a retry right after a stop finds what the engine is still writing', async () => {
  const app = await startSessionManager();
  const session = await app.create({ model: 'claude-sonnet-4-6' });
  await app.turn(session, 'Hello');
  // Three rounds, as this depends on how the engine's writing and the retry fall together.
  for (const word of ['Once', 'Twice', 'Thrice']) {
    const count = app.outcomes.length;
    // The stopped turn takes the first item, the retry the second.
    app.model.script([text(word), stall()], 'Told.');
    await app.manager.sendMessage(session.id, 'Tell');
    // Part of the answer must be there before the stop, or there would be nothing for the retry to
    // keep.
    await eventually(() => expect(session.streamingText).toBe(word));
    await app.manager.cancelProcessing(session.id);
    // Called without waiting for the stopped turn to settle; both outcomes are awaited afterwards.
    await app.manager.retryLastMessage(session.id);
    await app.settled(count + 2);
  }
  // Leaves out Hello and its answer. Each round must add one question, the partial answer and the
  // full one, with nothing lost or doubled.
  expect(transcriptOf(session).slice(2)).toEqual(
    Array(3)
      .fill(0)
      .flatMap((_, index) => [
        'user: Tell',
        `assistant: ${['Once', 'Twice', 'Thrice'][index]}`,
        'assistant: Told.',
      ]),
  );
});

test('a retry does not tell of a call that a stop has ended as if the user had refused it', async () => {
  const app = await startSessionManager();
  const session = await app.create({ model: 'claude-sonnet-4-6' });
  app.model.script(toolUse('Bash', { command: 'echo hi; sleep 99' }));
  await app.manager.sendMessage(session.id, 'Go on');
  await eventually(() => expect(transcriptOf(session)).toContain('tool_use: Bash'));
  await app.manager.cancelProcessing(session.id);
  // The engine's own account of the stop is in its transcript.
  await app.restart();
  // Makes sure that the stopped call did come back with a result, as otherwise the check below
  // would not cover the engine's wording.
  expect(transcriptOf((await app.manager.getSession(session.id))!)).toContain('tool_result');
  await app.manager.retryLastMessage(session.id);
  await app.settled(2);
  // The call must be named, followed by the statement that it was not refused; otherwise the agent
  // might take the stop for a no and leave the work undone.
  expect(app.model.turns.at(-1)?.raw).toMatch(/echo hi; sleep 99.*the user has not refused it/);
});

test('a retry of a failed wake tells the agent of the event again, not what the user once asked', async () => {
  const app = await startSessionManager();
  const session = await app.create({ model: 'claude-sonnet-4-6' });
  await app.turn(session, 'Write to Ann');
  app.model.script(toolUse('Bash', { command: 'echo booked' }));
  // The command holds this word, so the request after the call is refused. So is the first retry,
  // which tells of the call.
  const allowRequests = app.model.intercept(({ raw }) => (raw.includes('booked') ? refused() : undefined));
  await app.manager.dispatchSystemEvent({
    sessionId: session.id,
    cardId: 'card',
    actionKind: 'email',
    resolution: 'executed',
    wakesAgent: true,
  });
  await app.settled(2);
  // The second attempt fails before it has done anything.
  await app.manager.retryLastMessage(session.id);
  await app.settled(3);
  allowRequests();
  app.model.script('Sent, then.');
  await app.manager.retryLastMessage(session.id);
  await app.settled(4);
  // The retry belongs to the event, so Write to Ann is not asked again and the resolution keeps
  // its single row.
  expect(transcriptOf(session)).toEqual([
    'user: Write to Ann',
    'assistant: Done.',
    'action_card_resolution',
    'tool_use: Bash',
    'tool_result',
    'assistant: Sent, then.',
  ]);
  // Two failed attempts lie behind this request, yet the event and the command may each be told
  // only once.
  expect(app.model.turns.at(-1)?.raw.match(/\(email, card\) was executed/g)).toHaveLength(1);
  expect(app.model.turns.at(-1)?.raw.match(/echo booked/g)).toHaveLength(1);
});

test('a retry, a card that wakes the agent and a new message at once each have their turn', async () => {
  const app = await startSessionManager();
  const session = await app.create({ model: 'claude-sonnet-4-6' });
  await app.turn(session, 'Hello');
  const allowRequests = app.model.intercept(refused);
  await app.turn(session, 'Tell');
  allowRequests();
  // The short sleep keeps a turn busy while the other inputs arrive. It is a function so that each
  // of the two turns gets its own blocks.
  const work = () => [text('Working.'), toolUse('Bash', { command: 'sleep 0.3' })];
  app.model.script(work(), 'Told.', work(), 'Hi.');
  // Started together without awaiting one another, so the manager has to put them in order.
  await Promise.all([
    app.manager.retryLastMessage(session.id),
    app.manager.dispatchSystemEvent({
      sessionId: session.id,
      cardId: 'card',
      actionKind: 'email',
      resolution: 'executed',
      wakesAgent: true,
    }),
    app.manager.sendMessage(session.id, 'And hi'),
  ]);
  // Two turns came before, so the three inputs make two more: the card joins the retried question,
  // and the new message follows in a turn of its own.
  await app.settled(4);
  const worked = ['assistant: Working.', 'tool_use: Bash', 'tool_result'];
  const expected = [
    'user: Hello',
    'assistant: Done.',
    'user: Tell',
    'action_card_resolution',
    ...worked,
    'assistant: Told.',
    'user: And hi',
    ...worked,
    'assistant: Hi.',
  ];
  expect(transcriptOf(session)).toEqual(expected);
  await app.restart();
  // The order on disk must match what was shown, also where the inputs overlapped.
  expect(transcriptOf((await app.manager.getSession(session.id))!)).toEqual(expected);
});

test('a retry in the cloud sends the question again, and keeps what was done for it, also over a restart', async () => {
  vi.stubEnv('OSTRAL_THIN_CLOUD', '1');
  // One stream for each attempt: the first uses a tool and then breaks off, the second answers.
  const streams = [
    [{ type: 'agent.tool_use', name: 'bash' }, { type: 'session.error' }],
    [{ type: 'agent.message', content: [{ type: 'text', text: 'Done.' }] }],
  ];
  const posted: unknown[] = [];
  const app = await startSessionManager({
    backendFetch: async (path, init) => {
      // Other requests go to the usual backend of the fixture.
      if (!path.includes('thin-cloud')) return app.backendFetch(path, init);
      // Anything but a POST opens the event stream, and each opening uses up one of the two.
      if (init?.method !== 'POST')
        return new Response(
          streams
            .shift()
            ?.map((frame) => `data: ${JSON.stringify(frame)}\n\n`)
            .join(''),
        );
      // Keeps the text of each question, to show below that the retry posted it again.
      posted.push(JSON.parse(String(init.body)).text);
      return Response.json({ anthropicSessionId: 's' });
    },
  });
  const session = await app.create();
  await app.turn(session, 'Do the books');
  await app.manager.retryLastMessage(session.id);
  await app.settled(2);
  // The tool call of the broken attempt stays, and has a result although no frame brought one. The
  // question has one row, though it was posted twice.
  const expected = ['user: Do the books', 'tool_use: bash', 'tool_result', 'assistant: Done.'];
  expect(transcriptOf(session)).toEqual(expected);
  expect(posted).toEqual(['Do the books', 'Do the books']);
  await app.restart();
  expect(transcriptOf((await app.manager.getSession(session.id))!)).toEqual(expected);
});
