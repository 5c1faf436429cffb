/*
 * Plays chats of random actions against a session manager with a scripted model, and checks that
 * messages, answers and cards are neither lost, doubled nor put out of order. One seed drives both
 * the model's replies and the choice of actions; the timing stays real, so actions land in the
 * middle of others. Next to the manager, `chatAtRandom` keeps its own account of what should be
 * there (`sent`, `moved`, `cards`, `known`, `answered`), and an action that changes the one has to
 * change the other. `comeToRest` waits until nothing is going on and then lets `check` compare the
 * account with the transcript, the window's rows and the model's last request. A chat ends with a
 * last rest and a restart.
 */
import { setTimeout as delay } from 'node:timers/promises';
import type { ContentBlockParam } from '@anthropic-ai/sdk/resources/messages';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import { isSystemSubtypeEntry } from '@ostral/core/transcript/entry-predicates';
import { isFinalAnswer, readTurns } from '@ostral/core/transcript/turns';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { createDice, type Dice } from '@ostral/testkit/dice';
import { apiError, type ModelRequest, type Reply, text, toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, inject, test } from 'vitest';
import {
  setSessionContextWindowBeforeCompaction,
  setSessionEffort,
  updateSessionModel,
} from './metadata/model-settings';
import { updateWorkingDirectory } from './metadata/session-settings';
import { respondToUserInput } from './prompts/answer-prompts';
import { eventually, shownRows, startSessionManager, transcriptOf } from './session-manager.fixture';

/**
 * Gives `inject('seed')` below its type.
 */
declare module 'vitest' {
  interface ProvidedContext {
    /** Of the first chat. */
    seed: number;
  }
}

const CHATS = 4;
const STEPS = 80;
/** On a line of its own: the engine wraps a message that reaches the agent at its own work, as after a background task. */
const WORD = /^\s*(word\d+)\s*$/m;
/** Sent in each fork, where nobody answers questions. */
const IN_FORK = 'In the fork';
/**
 * `answer` replies with 'S', so that label has to stay among the options.
 */
const QUESTION = {
  question: 'Which?',
  header: 'Size',
  options: ['S', 'L'].map((label) => ({ label, description: label })),
  multiSelect: false,
};
const QUIET_LOOKS = 12;
/** A busy machine can take minutes to work off a queue, but then something comes of it all the while. */
const MAX_SILENCE_MS = 60_000;

/** Every answer has words of its own. */
function replyTo(request: ModelRequest, number: number, seed: number): Reply | undefined {
  // Such a request gets no reply from here, but it has used up a number, since the caller counts
  // before it calls.
  if (!request.body.stream || !request.body.tools?.length) return undefined;
  // The dice hang on the seed and the reply's number alone, not on what the request says.
  const { chance, pick } = createDice(seed + number);
  const words = Array.from({ length: 12 }, (_, index) => `answer${number}.${index} `);
  if (chance(0.05)) return apiError(400, 'invalid_request_error', `Refused ${number}`);
  // Once a tool's result has come back, the reply is text unless it was refused above, so a turn
  // does not call tools without end.
  if (chance(0.5) || JSON.stringify(request.body.messages.at(-1)).includes('tool_result'))
    return text(words, pick([0, 5, 20]));
  if (chance(0.1) && !request.raw.includes(IN_FORK))
    return toolUse('AskUserQuestion', { questions: [QUESTION] });
  if (chance(0.2) && !request.raw.includes(IN_FORK)) {
    const command = `sleep ${pick(['0.05', '0.3', '1'])}; echo ${number}`;
    return [text(`started${number}`), toolUse('Bash', { command, run_in_background: true })];
  }
  // `$PPID` is the parent of the shell that runs the command, so the engine is killed in the
  // middle of its own turn.
  const crash = chance(0.1) ? '; kill -9 $PPID' : '';
  const call = toolUse('Bash', { command: `sleep ${pick(['0', '0.1', '0.3'])}; echo ${number}${crash}` });
  return chance(0.5)
    ? [text(`before${number}`), call]
    : [text(`one${number}`), text(`two${number}`), call, call];
}

/** A message that reaches the agent in the middle of its own work comes with a tool's result. */
function textOf(block: ContentBlockParam): string {
  if (block.type === 'text') return block.text;
  return block.type === 'tool_result' && typeof block.content === 'string' ? block.content : '';
}

/** The user's messages, as the model got them. */
function heardWords({ body }: ModelRequest): string[] {
  // `WORD` has no g flag: a text gives its first word at most, and no position is carried over
  // from one `exec` to the next.
  return body.messages
    .flatMap(({ content }) => (typeof content === 'string' ? content : content.map(textOf)))
    .flatMap((heard) => WORD.exec(heard)?.[1] ?? []);
}

/** The other rows may come, go or move. */
const isSaid = (row: string) => /^(user|assistant|tool_use)/.test(row);

/** The `known` rows that are gone. Of a reply that was stopped, the engine's own record may tell a few words more. */
function lostFrom(rows: readonly string[], known: readonly string[]): string[] {
  // Found rows are taken out of a copy, so two equal known rows need two rows. The exact match
  // goes first because a prefix can hit the wrong row: with `user: word10` standing before `user:
  // word1`, a search by prefix for the latter would use up the former, which would then count as
  // lost.
  const left = [...rows];
  return known.filter((row) => {
    const same = left.indexOf(row);
    const index = same < 0 ? left.findIndex((other) => other.startsWith(row)) : same;
    if (index >= 0) left.splice(index, 1);
    return index < 0;
  });
}

/** The `known` rows that are still there, in their order. */
function keptOf(known: readonly string[], rows: readonly string[]): string[] {
  // `next` is the place after the last hit, and a miss leaves it where it was. With a, b, c known
  // and the rows a, c, b, the search finds a and b, but c only stands before b, so the result is
  // a, b and differs from what was known.
  let next = 0;
  return known.filter((row) => {
    const index = rows.findIndex((other, place) => place >= next && other.startsWith(row));
    next = index < 0 ? next : index + 1;
    return index >= 0;
  });
}

/**
 * The six characters of `user: ` have to go first, as `WORD` wants the word on a line of its own.
 */
const wordsIn = (rows: readonly string[]) =>
  rows.flatMap((row) => (row.startsWith('user: ') && WORD.exec(row.slice(6))?.[1]) || []);

async function chatAtRandom(seed: number): Promise<void> {
  const app = await startSessionManager();
  const { id } = await app.create({ model: 'claude-sonnet-4-6' });
  const chat = () => app.manager.context.sessions.require(id);
  let replies = 0;
  // `replies` also serves `comeToRest` as a sign of progress.
  app.model.intercept((request) => replyTo(request, ++replies, seed));

  const folders = [tempDir(), tempDir(), getSessionPath(chat().workspace.rootPath, id)];
  // In the order of sending. A message that is taken back leaves the list.
  const sent: string[] = [];
  // Counts on when a message is taken back. The length of `sent` would give the same word out
  // twice.
  let wordCount = 0;
  const cards: string[] = [];
  /** Messages that the user has moved ahead, or that waited when he stopped the agent. */
  const moved = new Set<string>();
  // Sends and the like are not awaited where they start, so that the next action can cut in on
  // them.
  const underWay: Promise<unknown>[] = [];
  /** What was on screen when the chat last came to rest. */
  let known: string[] = [];
  /** As far as it was answered. A message that the engine's end cut short moves to where the agent then hears it. */
  let answered: string[] = [];

  // Has to run before the stop or restart itself, while a word missing from the transcript still
  // means that it waits.
  const leaveWaiting = () => {
    const shown = new Set(wordsIn(transcriptOf(chat())));
    for (const word of sent) if (!shown.has(word)) moved.add(word);
  };

  // `splice(0)` empties the list as it hands the promises over, so each is awaited once, and a
  // rejected one fails the chat.
  const arrive = () => Promise.all(underWay.splice(0));

  /** The form shows the first open question, and must not hide the one that the agent waits for. */
  async function answer(): Promise<void> {
    const [open] = chat().pendingUserActionRequests;
    if (!open) return;
    const answers = { question_1: { answers: ['S'] } };
    const isDelivered = await respondToUserInput(app.manager.context, id, open.requestId, { answers });
    // An answer may come too late, as when the question has closed in the meantime. Only a refused
    // answer to a question that is still open is an error.
    const isStillOpen = chat().pendingUserActionRequests.includes(open);
    expect(isDelivered || !isStillOpen, 'Every open question can be answered').toBe(true);
  }

  async function comeToRest(): Promise<string[]> {
    await arrive();
    let progress = '';
    let deadline = 0;
    // A busy look sets `looks` to 0 and the loop makes it 1, so 11 quiet looks in a row must
    // follow, about 220 ms. A single idle moment between two turns is therefore not taken for
    // rest.
    for (let looks = 0; looks < QUIET_LOOKS; looks++) {
      await delay(20);
      await answer();
      const { sessionState, pendingInputs, isQueueMoving, backgroundTasks, entries } = chat();
      // Progress is a new request or a new entry. The first look differs from the empty string, so
      // the deadline is set before it is first compared.
      if (progress !== `${replies} ${entries.length}`) deadline = Date.now() + MAX_SILENCE_MS;
      progress = `${replies} ${entries.length}`;
      const [next] = pendingInputs;
      if (sessionState !== 'idle' || next || backgroundTasks.length > 0) looks = 0;
      // Messages can wait while nothing is about to send them, and rest would then not come. The
      // head of the queue goes first, which keeps the order, so nothing is added to `moved`.
      if (next && sessionState === 'idle' && !isQueueMoving) app.manager.pendingInputPromoteNow(id, next.id);
      if (Date.now() > deadline)
        throw new Error(
          `Still ${sessionState}, with ${pendingInputs.length} queued and ${backgroundTasks.length} in the background`,
        );
    }
    const rows = transcriptOf(chat());
    console.log(rows.map((row) => `   ${row.slice(0, 60)}`).join('\n'));
    // Compares with `known` and `answered` as the last rest left them, so both are replaced only
    // after this call.
    check(rows);
    known = rows.filter(isSaid);
    const { entries } = chat();
    // Up to and including the last final answer. Without one the index is -1, the cut is at 0 and
    // the list is empty.
    answered = transcriptOf({ entries: entries.slice(0, entries.findLastIndex(isFinalAnswer) + 1) }).filter(
      isSaid,
    );
    return rows;
  }

  function check(rows: string[]): void {
    const { entries } = chat();
    const words = wordsIn(rows);
    // Sorted, this compares only which words are there and how often. The order is looked at next,
    // without the words in `moved`.
    expect(words.toSorted(), 'Every message is there once').toEqual(sent.toSorted());
    const inOrder = (word: string) => !moved.has(word);
    expect(words.filter(inOrder), 'Messages keep their order').toEqual(sent.filter(inOrder));
    expect(
      entries.flatMap((entry) =>
        isSystemSubtypeEntry(entry, 'action_card_resolution') ? (entry.action_card_id ?? []) : [],
      ),
      'Every card is there once',
    ).toEqual(cards);
    expect(lostFrom(rows, known), 'What was there stays').toEqual([]);
    expect(keptOf(answered, rows), 'What was answered stays in its order').toEqual(answered);
    // `\w+` stops at the dot, so `assistant: answer7.0 answer7.1` gives `answer7`, which belongs
    // to one reply only.
    const answers = rows.flatMap((row) => /^assistant: (\w+)/.exec(row)?.[1] ?? []);
    expect(new Set(answers).size, 'No answer stands twice').toBe(answers.length);
    const ids = entries.flatMap((entry) => [
      entry.uuid,
      ...blocksOf(entry).flatMap((block) => (block.type === 'tool_use' ? block.id : [])),
    ]);
    expect(new Set(ids).size, 'No row or call stands twice').toBe(ids.length);
    expect(
      transcriptOf({ entries: shownRows(app.pushed.filter((event) => event.sessionId === id)) }),
      'The window shows the same',
    ).toEqual(rows);

    // A fork's requests go to the same scripted model but belong to another session.
    const request = app.model.turns.findLast(({ raw }) => !raw.includes(IN_FORK));
    if (!request) return;
    const heard = heardWords(request);
    const isAnswered = readTurns(entries).at(-1)?.answer !== undefined;
    // When the last turn is unanswered, later words may not have reached the model, so the
    // comparison ends at the last word it heard. With word0 to word4 in the transcript and word2,
    // word3 heard, `end` is 4 and the slice from 2 to 4 matches.
    const end = isAnswered ? words.length : words.lastIndexOf(heard.at(-1) ?? '') + 1;
    expect(heard, 'The model has read the same').toEqual(words.slice(Math.max(0, end - heard.length), end));
    // Words before the last compaction may be missing from the request. If two of the four words
    // stand before the boundary, hearing two is enough; without a boundary this is 0 and all four
    // are needed.
    const compacted = wordsIn(rows.slice(0, rows.lastIndexOf('compact_boundary') + 1)).length;
    expect(heard.length, 'The model has read all').toBeGreaterThanOrEqual(end - compacted);
  }

  async function restart(): Promise<void> {
    await app.restart();
    await app.manager.getSession(id);
    // The window starts afresh too: old events are dropped and the restored entries stand in for
    // them, or `check` would compare the transcript with rows from before the restart.
    app.pushed.length = 0;
    for (const entry of chat().entries) app.pushed.push({ type: 'transcript_entry', sessionId: id, entry });
  }

  async function restartAfter(rows: string[]): Promise<void> {
    await restart();
    const restored = transcriptOf(chat());
    // An engine that was killed may not have written down that a command had ended.
    const wasKilled = JSON.stringify(chat().entries).includes('kill -9');
    const kept = rows.filter((row) => !wasKilled || row !== 'task_notification');
    // Stricter than the check at rest: rows of all kinds count here, while `known` holds only what
    // was said.
    expect(lostFrom(restored, kept), 'A restart loses nothing').toEqual([]);
    check(restored);
  }

  const send = (options: { priority?: 'now' } = {}) => {
    const word = `word${wordCount++}`;
    // Noted before the manager gets the message, so the account is not behind when the word turns
    // up in the transcript.
    sent.push(word);
    if (options.priority) moved.add(word);
    underWay.push(app.manager.sendMessage(id, word, undefined, undefined, options));
    return word;
  };

  async function stop(): Promise<void> {
    if (chat().sessionState === 'idle') return;
    leaveWaiting();
    await app.manager.cancelProcessing(id);
  }

  // The shares are weights. An entry that starts work without awaiting it has to put the promise
  // into `underWay`, and one that changes the order or number of messages has to say so in `moved`
  // or `sent`.
  const actions: Record<string, [share: number, act: (dice: Dice) => unknown]> = {
    send: [30, () => send()],
    'send at once': [12, () => send({ priority: 'now' })],
    wait: [10, ({ pick }) => delay(pick([0, 5, 30, 100, 400]))],
    'send now': [
      10,
      ({ pick }) => {
        const { pendingInputs } = chat();
        if (pendingInputs.length === 0) return;
        const { id: inputId, content } = pick(pendingInputs);
        moved.add(content);
        app.manager.pendingInputPromoteNow(id, inputId);
      },
    ],
    'take back': [
      5,
      ({ pick }) => {
        // Nothing is awaited between this look and the delete, so the chosen message is still in
        // the queue when it is taken back.
        const { pendingInputs } = chat();
        if (pendingInputs.length === 0) return;
        const { id: inputId, content } = pick(pendingInputs);
        sent.splice(sent.indexOf(content), 1);
        app.manager.pendingInputDelete(id, inputId);
      },
    ],
    answer: [5, answer],
    stop: [10, stop],
    'stop and retry': [
      6,
      async () => {
        // From rest, the word sent next does not have to queue behind other work, and the 200 ms
        // let its turn begin before the stop.
        await comeToRest();
        send();
        await delay(200);
        await stop();
        await arrive();
        // A retry adds nothing to `sent`: the check goes on expecting the message once.
        if (chat().pendingInputs.length === 0) underWay.push(app.manager.retryLastMessage(id));
      },
    ],
    card: [
      8,
      ({ chance }) => {
        // Cards are not taken back, so the length is enough for a fresh id. Their order counts as
        // well, since `check` compares the whole list.
        const cardId = `card${cards.length}`;
        cards.push(cardId);
        underWay.push(
          app.manager.dispatchSystemEvent({
            sessionId: id,
            cardId,
            actionKind: 'email',
            resolution: 'dismissed',
            wakesAgent: chance(0.5),
          }),
        );
      },
    ],
    setting: [
      6,
      ({ pick }) => {
        const { context } = app.manager;
        setSessionEffort(context, id, pick(['low', 'high', undefined]));
        setSessionContextWindowBeforeCompaction(context, id, pick([undefined, 150_000]));
        return updateSessionModel(context, id, pick(['claude-opus-4-8', 'claude-sonnet-4-6']));
      },
    ],
    folder: [3, ({ pick }) => updateWorkingDirectory(app.manager.context, id, pick(folders))],
    fork: [
      3,
      async ({ pick }) => {
        // The transcript must stand still, as `rows` is compared with the fork later on.
        const rows = await comeToRest();
        const answers = chat().entries.filter(isFinalAnswer);
        if (answers.length === 0) return;
        const { uuid } = pick(answers);
        const fork = await app.manager.forkSessionAtMessage(id, uuid);
        // Counted in entries but applied to `rows`, so the two have to match one to one.
        const end = chat().entries.findIndex((entry) => entry.uuid === uuid) + 1;
        expect(transcriptOf(fork), 'The fork has what came before').toEqual(rows.slice(0, end));
        await app.manager.sendMessage(fork.id, IN_FORK);
        await eventually(() =>
          expect(app.manager.context.sessions.require(fork.id).sessionState).toBe('idle'),
        );
      },
    ],
    compact: [
      2,
      async () => {
        await comeToRest();
        // Not noted in `sent`, because `WORD` does not match it and `wordsIn` passes over it.
        underWay.push(app.manager.sendMessage(id, '/compact'));
        await comeToRest();
      },
    ],
    restart: [
      2,
      async () => {
        const rows = await comeToRest();
        await restartAfter(rows);
      },
    ],
    'restart at once': [
      1,
      async () => {
        // The sends are let through, but the agent's work is not waited for. `known` stays as it
        // was, so the next rest shows whether the restart lost anything.
        await arrive();
        leaveWaiting();
        await restart();
      },
    ],
  };
  // Each name lies in the bag as often as its share says: 30 of 113 draws are a send. A changed
  // share or a new action changes what a given seed plays.
  const bag = Object.entries(actions).flatMap(([name, [share]]) => Array<string>(share).fill(name));

  for (let step = 0; step < STEPS; step++) {
    // Each seed has a range of its own: seed 2 uses 160 to 239 and seed 3 starts at 240.
    const dice = createDice(seed * STEPS + step);
    const name = dice.pick(bag);
    console.log(
      `${step}. ${name} (${sent.length} sent, ${chat().sessionState}, ${chat().pendingInputs.length} queued)`,
    );
    await actions[name]![1](dice);
  }
  const rows = await comeToRest();
  await restartAfter(rows);
}

const firstSeed = inject('seed');
// From a first seed of 7 come the chats 7, 8, 9 and 10. The title names the seed, and given as the
// first seed it plays the same choices again.
test.each(Array.from({ length: CHATS }, (_, index) => firstSeed + index))(
  'a chat of random actions loses, doubles and reorders nothing (SEED=%i)',
  chatAtRandom,
);
