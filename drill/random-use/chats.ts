/*
 * Acts on chats, partly through the window and partly through calls to the application, and keeps
 * a model of what each chat should hold. An action changes the application and the model together.
 * `check` then waits until no turn runs, compares the model with the listed chats and their
 * messages, judges the replies, and looks at the window last. A message is known by the word it
 * carries, and two sets shared by all chats tell whether the reply to a word must be whole or may
 * be missing.
 */
import type { SessionCommand } from '@ostral/core/sessions/session-command';
import type { SessionListItem } from '@ostral/core/sessions/session-list-item';
import { readTurns } from '@ostral/core/transcript/turns';
import { expect } from '@playwright/test';
import { conversation } from '../../e2e/chat-steps';
import { holdsReply, messageFor, readChat, replyFor, textOf } from '../chats';
import type { Area, User } from './area';

/**
 * `readAll` builds the same shape from the application, and `check` compares the two field by
 * field.
 */
interface Chat {
  /** Absent until the user names it. */
  name?: string;
  /**
   * The id of a label, a key of `labels`, not its name.
   */
  label?: string;
  isFlagged: boolean;
  isArchived: boolean;
  /**
   * Typed but not sent. Without a draft it is '', which `readAll` also gives when none is stored.
   */
  draft: string;
  /** The words of its messages. */
  said: string[];
}

const EMPTY: Chat = { isFlagged: false, isArchived: false, draft: '', said: [] };

export class Chats implements Area {
  /**
   * By session id, archived chats included. `adopt` takes a listed id that is missing here for a
   * new chat, so an entry must not go before its session does.
   */
  private readonly chats = new Map<string, Chat>();
  private readonly labels = new Map<string, string>();
  /** Words whose reply was seen whole, and those whose turn was ended early. */
  private readonly answered = new Set<string>();
  /**
   * A word can come to stand in both sets. `answered` then wins, and the reply must stay whole.
   */
  private readonly cutShort = new Set<string>();

  constructor(private readonly user: User) {}

  readonly actions: Area['actions'] = {
    'start a chat': [8, () => this.start()],
    'write in a chat': [12, () => this.withChat((id) => this.say(id, messageFor))],
    'leave a draft': [
      5,
      () =>
        this.withChat(async (id, chat) => {
          chat.draft = `Draft ${this.user.newWord()}`;
          await this.open(id);
          await this.composer.fill(chat.draft);
          return chat.draft;
        }),
    ],
    'stop a chat': [
      3,
      () =>
        this.withChat(async (id, { said }) => {
          // A reply that is finished but that no check has seen yet counts as cut too, because
          // `answered` grows only in `checkReplies`.
          this.expectCuts(said);
          await this.user.client.rpc('session.cancel', { sessionId: id });
        }),
    ],
    'name a chat': [
      4,
      () =>
        this.withChat(async (id, chat) => {
          const name = `Chat ${this.user.newWord()}`;
          await this.row(id).locator('[dir=auto]').dblclick();
          await this.user.client.page.getByRole('textbox', { name: 'Rename session' }).fill(name);
          await this.user.client.page.keyboard.press('Enter');
          await expect(this.row(id)).toContainText(name);
          // Set once the row shows it. From then on `readAll` reports the listed name, which it
          // leaves out for a chat the user never named.
          chat.name = name;
          return name;
        }),
    ],
    'flag a chat': [
      2,
      () =>
        this.withChat((id, chat) => {
          // The model flips first and the command follows from its new value: false becomes true
          // and sends 'flag'.
          chat.isFlagged = !chat.isFlagged;
          return this.run(id, { type: chat.isFlagged ? 'flag' : 'unflag' });
        }),
    ],
    'archive a chat': [
      3,
      () =>
        this.withChat((id, chat) => {
          // This stops its turn.
          this.expectCuts(chat.said);
          chat.isArchived = true;
          return this.run(id, { type: 'archive' });
        }),
    ],
    'bring a chat back': [
      2,
      () =>
        this.withChat((id, chat) => {
          // The `true` handed to `withChat` below makes it pick among the archived chats.
          chat.isArchived = false;
          return this.run(id, { type: 'unarchive' });
        }, true),
    ],
    'delete a chat': [
      2,
      () =>
        this.withChat(async (id) => {
          await this.user.client.resource('sessions', 'delete', { sessionId: id });
          // Forgotten after the application has deleted it. The other way round, a failed deletion
          // would leave a session that `adopt` takes for a new chat.
          this.chats.delete(id);
        }, this.user.dice.chance(0.3)),
    ],
    'fork a chat': [
      2,
      () =>
        this.withChat(async (id, { said, label }) => {
          // Another turn may be on its way, or have left no answer to fork from.
          if (said.length === 0 || !said.every((word) => this.answered.has(word))) return 'not answered yet';
          await this.open(id);
          // The last button, because the fork is expected to hold every word said so far, and
          // `adopt` waits for exactly those.
          await this.user.client.page.getByRole('button', { name: 'Fork from here' }).last().click();
          // `said` is copied, so that later messages in one chat don't show up in the other's
          // model. The label comes along, while name, flag and draft start out empty.
          return this.adopt({ ...EMPTY, said: [...said], label });
        }),
    ],
    'create a label': [
      2,
      async () => {
        const { workspaceId, client, newWord } = this.user;
        const name = newWord();
        const { id } = await client.resource('labels', 'create', { workspaceId, input: { name } });
        this.labels.set(id, name);
        return name;
      },
    ],
    'label a chat': [
      4,
      () =>
        this.withChat((id, chat) => {
          // Undefined is one of the choices and stands for no label, so this also works before any
          // label exists.
          chat.label = this.user.dice.pick([...this.labels.keys(), undefined]);
          return this.run(id, { type: 'setLabel', label: chat.label });
        }),
    ],
    'delete a label': [
      1,
      async () => {
        const { workspaceId, client, dice } = this.user;
        const labelId = dice.pick([...this.labels.keys()]);
        if (!labelId) return;
        await client.resource('labels', 'delete', { workspaceId, labelId });
        this.labels.delete(labelId);
        // The application is expected to take a deleted label off its chats, archived ones
        // included. The next check compares that.
        for (const chat of this.chats.values()) if (chat.label === labelId) chat.label = undefined;
        return labelId;
      },
    ],
  };

  /** Takes over the chat that learns from a newly connected app. */
  async adoptSetupChat(): Promise<void> {
    await this.adopt({ ...EMPTY });
  }

  has(id: string): boolean {
    return this.chats.has(id);
  }

  /** Whether the sidebar shows it. */
  isActive(id: string): boolean {
    // Comparing with false matters for an unknown id: the lookup gives undefined, which is not
    // false, so the answer is no.
    return this.chats.get(id)?.isArchived === false;
  }

  /** Whatever is still being answered may now stay without its reply. */
  expectCuts(words = [...this.chats.values()].flatMap(({ said }) => said)): void {
    // Without an argument this covers the words of all chats, as when the application ends. Words
    // in `answered` are passed over, so their replies are still required.
    for (const word of words) if (!this.answered.has(word)) this.cutShort.add(word);
  }

  /**
   * Picks a chat by its archived state and hands `act` the very object from the map, so that
   * changes to it change the model. Answers 'none' if no chat fits, and otherwise the id followed
   * by what `act` returned.
   */
  async withChat(
    act: (id: string, chat: Chat) => Promise<string | void>,
    isArchived = false,
  ): Promise<string | undefined> {
    const fitting = [...this.chats].filter(([, chat]) => chat.isArchived === isArchived);
    if (fitting.length === 0) return 'none';
    const [id, chat] = this.user.dice.pick(fitting);
    return `${id} ${(await act(id, chat)) ?? ''}`;
  }

  async open(id: string): Promise<void> {
    await this.row(id).click();
    // Waiting for the selection keeps the next input from landing in the chat that was open
    // before.
    await expect(this.row(id)).toHaveAttribute('aria-selected', 'true');
    await expect(this.composer).toBeEditable();
  }

  /** Answers the word that the message holds, and returns once the chat has it. */
  async say(id: string, phrase: (word: string) => string): Promise<string> {
    const word = this.user.newWord();
    const chat = this.chats.get(id)!;
    await this.open(id);
    // `wordsIn` and `checkWindow` find messages by this leading "Please", so it must stay the same
    // in all three.
    await this.composer.fill(`Please ${phrase(word)}`);
    // A chat that is still being read takes no message.
    await expect(async () => {
      await this.composer.press('Enter');
      await expect(this.composer).toHaveText('', { timeout: 1000 });
    }).toPass();
    await expect.poll(() => this.wordsIn(id), `The chat ${id} has the message`).toContain(word);
    // The model changes after the message has arrived, sent or waiting. Filling the composer
    // replaced any draft, and sending emptied it.
    chat.said.push(word);
    chat.draft = '';
    return word;
  }

  async check(): Promise<void> {
    // Must come first: a reply still being written would be judged incomplete.
    await this.comeToRest();
    const { client, workspaceId } = this.user;
    // Sorts the chats and the words within each, so that the comparison does not depend on order.
    const byId = (chats: Iterable<readonly [string, Chat]>) =>
      [...chats]
        .map(([id, chat]) => ({ id, ...chat, said: chat.said.toSorted() }))
        .toSorted((left, right) => left.id.localeCompare(right.id));
    // What was typed is saved after a pause.
    await expect.poll(async () => byId(await this.readAll()), 'The chats').toEqual(byId(this.chats));
    // This also fills `answered`, without which 'fork a chat' finds nothing to fork.
    for (const [id, { said }] of this.chats) await this.checkReplies(id, said);
    const labels = await client.resource('labels', 'list', { workspaceId });
    expect(labels.map(({ id, name }) => [id, name]).toSorted(), 'The labels').toEqual(
      [...this.labels].toSorted(),
    );
    await this.checkWindow();
  }

  private async readAll(): Promise<[string, Chat][]> {
    const read = async ({ id, name, label, isFlagged = false, isArchived = false }: SessionListItem) => {
      const draft = (await this.user.client.rpc('session.getDraft', { sessionId: id })) ?? '';
      // The application names the others.
      const ownName = this.chats.get(id)?.name && name;
      // With no name in the model, `ownName` is undefined whatever the application lists. With
      // "Chat w5x" in the model and "Chat w4x" listed, it is "Chat w4x", and the comparison fails.
      const chat = { name: ownName, label, isFlagged, isArchived, draft, said: await this.wordsIn(id) };
      return [id, chat] satisfies [string, Chat];
    };
    return Promise.all((await this.list()).map(read));
  }

  private async checkWindow(): Promise<void> {
    const { page } = this.user.client;
    const active = [...this.chats].filter(([, { isArchived }]) => !isArchived);
    const rows = page.getByTestId('session-item');
    const shown = () => rows.evaluateAll((all) => all.map((row) => row.getAttribute('data-session-id')));
    await expect
      .poll(async () => (await shown()).toSorted(), 'The chats in the sidebar')
      .toEqual(active.map(([id]) => id).toSorted());
    for (const [id, { name }] of active) if (name) await expect(this.row(id)).toContainText(name);
    // One active chat, picked by the dice, is read in full. The others are judged by their rows
    // alone.
    await this.withChat(async (id, { said, draft }) => {
      await this.open(id);
      for (const word of said) {
        // The hyphen and the anchors make the word match whole: w1x does not find the message of
        // w11x. A count of one rules out a lost message as well as a doubled one.
        const message = conversation(page).getByText(new RegExp(`^Please \\S+-${word}$`));
        await expect(message, `The message of ${word} in the window`).toHaveCount(1);
      }
      await expect(this.composer).toHaveText(draft);
    });
  }

  private async checkReplies(id: string, said: string[]): Promise<void> {
    const { entries } = await readChat(this.user.client, id);
    const newest = readTurns(entries).at(-1);
    // A chat without turns passes. Otherwise the newest turn must have ended in an answer or a
    // setback.
    expect(!newest || (newest.answer ?? newest.setback), `The chat ${id} tells how it ended`).toBeTruthy();
    const [asked, replied] = [textOf(entries, 'user'), textOf(entries, 'assistant')];
    for (const word of said) {
      const [start = ''] = replyFor(word);
      // Splitting at the reply's start counts it: absent gives one part, once gives two, and twice
      // gives three, which fails.
      expect(replied.split(start).length, `Replies to ${word} in ${id}`).toBeLessThanOrEqual(2);
      // A message that `say` sent in another phrasing passes as whole, since the reply looked for
      // here belongs to `messageFor`.
      const isWhole = !asked.includes(messageFor(word)) || holdsReply(entries, word);
      // A missing reply is forgiven only while its word is in `cutShort` and not in `answered`. If
      // w3x was cut, it may lack its reply now, but once a check has seen that reply whole, losing
      // it later fails.
      if (this.answered.has(word) || !this.cutShort.has(word))
        expect(isWhole, `The whole reply to ${word} is in ${id}`).toBe(true);
      if (isWhole) this.answered.add(word);
    }
  }

  /** A message that waited when its chat was stopped, or the application ended, waits for the user. */
  private async comeToRest(): Promise<void> {
    // Each poll also acts: it sends the first waiting message of every idle chat. The ids returned
    // were gathered before that, so it takes a later round that finds nothing busy to end the
    // wait. An idle chat with two waiting messages gets the second one sent after the first one's
    // turn is over.
    const isAtRest = async () => {
      const busy = (await this.list()).filter(
        ({ runtime }) => runtime.sessionState !== 'idle' || runtime.pendingInputs.length > 0,
      );
      for (const { id, runtime } of busy) {
        const [next] = runtime.pendingInputs;
        if (next && runtime.sessionState === 'idle')
          await this.run(id, { type: 'pendingInputPromoteNow', pendingInputId: next.id });
      }
      return busy.map(({ id }) => id);
    };
    await expect.poll(isAtRest, { message: 'The chats come to rest', timeout: 120_000 }).toEqual([]);
  }

  private async start(): Promise<string> {
    const { page } = this.user.client;
    const word = this.user.newWord();
    await page.getByRole('button', { name: 'New Session', exact: true }).click();
    // As a quick typist does, whether or not the new chat is there yet.
    await page.keyboard.type(`Please ${messageFor(word)}`);
    // Checked before Enter, so that keys lost while the chat was opening fail here and not as a
    // wrong message.
    await expect(this.composer).toHaveText(`Please ${messageFor(word)}`);
    await page.keyboard.press('Enter');
    return this.adopt({ ...EMPTY, said: [word] });
  }

  /** Waits for a chat that nobody knew, which is to hold what the given one says. */
  private async adopt(chat: Chat): Promise<string> {
    // New means listed but not in the model. Two such chats fail the wait, so each one has to be
    // adopted before the next is made.
    const find = async () => (await this.list()).filter(({ id }) => !this.chats.has(id)).map(({ id }) => id);
    await expect.poll(find, 'There is one new chat').toHaveLength(1);
    const [id = ''] = await find();
    // Unlike `check`, this compares the words in order.
    await expect.poll(() => this.wordsIn(id), `The new chat ${id} has its messages`).toEqual(chat.said);
    this.chats.set(id, chat);
    return `${id} ${chat.said}`;
  }

  private get composer() {
    return this.user.client.page.getByRole('textbox', { name: 'Message', exact: true });
  }

  private row(id: string) {
    return this.user.client.page.locator(`[data-testid=session-item][data-session-id="${id}"]`);
  }

  private async run(sessionId: string, command: SessionCommand): Promise<void> {
    await this.user.client.resource('sessions', 'update', { sessionId, command });
  }

  private async list(): Promise<SessionListItem[]> {
    const { client, workspaceId } = this.user;
    const sessions = await client.resource('sessions', 'list', { workspaceId });
    // The model holds none of the sessions left out here, and `adopt` would mistake one for a new
    // chat.
    return sessions.filter(({ hidden, triggeredBy }) => !hidden && !triggeredBy);
  }

  /** Those of its messages, sent or waiting. */
  private async wordsIn(id: string): Promise<string[]> {
    const { entries, runtime } = await readChat(this.user.client, id);
    const waiting = runtime.pendingInputs.map(({ content }) => content);
    // Waiting messages follow the sent ones, which keeps the words in the order they were said.
    const text = [textOf(entries, 'user'), ...waiting].join('\n');
    // "Please some-w12x" gives w12x. Repeats are kept, so a message that arrived twice makes the
    // comparison fail.
    return [...text.matchAll(/Please \w+-(w\d+x)/g)].map(([, word]) => word!);
  }
}
