import type { LoopbackApp } from '@ostral/testkit/connected-app';
import { expect } from '@playwright/test';
import type { Area, User } from './area';
import type { Chats } from './chats';

interface Card {
  chatId: string;
  message: string;
  state: 'open' | 'sent' | 'dismissed';
}

export const cardRequestFor = (word: string) => `draft-${word}`;
export const cardRecipientFor = (word: string) => `${word}@example.com`;
export const cardTextFor = (word: string) => `Mail ${word}.`;

/** Drafts of mails, each found by the word that it was asked for with. */
export class Cards implements Area {
  private readonly cards = new Map<string, Card>();

  constructor(
    private readonly user: User,
    private readonly chats: Chats,
    private readonly mailbox: LoopbackApp,
  ) {}

  readonly actions: Area['actions'] = {
    'ask for a mail': [
      6,
      () =>
        this.chats.withChat(async (chatId) => {
          const word = await this.chats.say(chatId, cardRequestFor);
          const message = cardTextFor(word);
          await expect.poll(() => this.listed(), `The mail of ${word} is drafted`).toContainEqual(message);
          this.cards.set(word, { chatId, message, state: 'open' });
          return word;
        }),
    ],
    'send a mail': [
      5,
      () =>
        this.withOpenCard(async (word, card) => {
          const tray = await this.openCard(word, card);
          await tray.getByRole('textbox', { name: 'Write your message…' }).click();
          await this.user.client.page.keyboard.press('Control+End');
          // At a person's pace: a card that has only just opened is not sent.
          await this.user.client.page.keyboard.type(' Regards.', { delay: 90 });
          await tray.getByRole('button', { name: 'Send', exact: true }).dblclick();
          Object.assign(card, { message: `${card.message} Regards.`, state: 'sent' });
          await expect.poll(() => this.sent(), `The mail of ${word} goes out`).toContain(card.message);
        }),
    ],
    'dismiss a mail': [
      2,
      () =>
        this.withOpenCard(async (word, card) => {
          const tray = await this.openCard(word, card);
          await tray.getByRole('button', { name: 'Dismiss action' }).first().click({ delay: 700 });
          card.state = 'dismissed';
        }),
    ],
  };

  async check(): Promise<void> {
    // A draft goes with its chat.
    for (const card of this.cards.values())
      if (card.state === 'open' && !this.chats.has(card.chatId)) card.state = 'dismissed';
    const messagesOf = (state: Card['state']) =>
      [...this.cards.values()].flatMap((card) => (card.state === state ? card.message : [])).toSorted();
    await expect.poll(() => this.listed(), 'The open cards').toEqual(messagesOf('open'));
    expect(this.sent(), 'The mails that went out').toEqual(messagesOf('sent'));
  }

  private async withOpenCard(act: (word: string, card: Card) => Promise<void>): Promise<string> {
    const open = [...this.cards].filter(
      ([, { state, chatId }]) => state === 'open' && this.chats.isActive(chatId),
    );
    if (open.length === 0) return 'none';
    const [word, card] = this.user.dice.pick(open);
    await act(word, card);
    return word;
  }

  private async openCard(word: string, { chatId }: Card) {
    await this.chats.open(chatId);
    const tray = this.user.client.page.getByRole('region', { name: 'Action cards' });
    const title = tray.getByRole('button', { name: cardRecipientFor(word) });
    if ((await title.first().getAttribute('aria-expanded')) !== 'true') await title.first().click();
    return tray.getByRole('region').filter({ hasText: cardRecipientFor(word) });
  }

  private async listed(): Promise<string[]> {
    const { client, workspaceId } = this.user;
    const cards = await client.resource('actionCards', 'list', { workspaceId });
    return cards.map(({ params }) => String(params.message)).toSorted();
  }

  private sent(): string[] {
    return this.mailbox.calls
      .filter(({ name }) => name === 'gmail_send_message')
      .map(({ args }) => /Mail \w+\.( Regards\.)?/.exec(JSON.stringify(args))?.[0] ?? '')
      .toSorted();
  }
}
