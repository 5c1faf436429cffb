import { BridgeClient } from '@ostral/testkit/app-driver/bridge-client';
import { expect } from '../e2e/fixtures';
import { createChat, messageFor, readChat, reciteTags, replyFor, textOf } from './chats';
import { drill } from './ledger';

const CHATS = 20;
const ALL_STARTED_TIMEOUT_MS = 240_000;

drill(`${CHATS} chats streaming at once`, async ({ signedIn: { page, workspaceId }, model, ledger }) => {
  const client = new BridgeClient(page);
  const waiting = new Set<string>();
  const go = Promise.withResolvers<void>();
  reciteTags(model, (tag) => {
    waiting.add(tag);
    return go.promise;
  });
  const streamed = await page.evaluateHandle(() => {
    const texts: Record<string, string> = {};
    window.ostral.onSessionEvent((event) => {
      if (event.type === 'text_delta') texts[event.sessionId] = (texts[event.sessionId] ?? '') + event.delta;
    });
    return texts;
  });

  const tags = new Map<string, string>();
  for (let index = 1; index <= CHATS; index++)
    tags.set(await createChat(client, workspaceId), `chat${index}`);
  for (const [sessionId, tag] of tags)
    await client.rpc('session.sendMessage', { sessionId, message: messageFor(tag) });
  // The engines start one after another, and would otherwise also stream that way.
  await expect.poll(() => waiting.size, { timeout: ALL_STARTED_TIMEOUT_MS }).toBe(CHATS);
  go.resolve();

  for (const [sessionId, tag] of tags) {
    await ledger.try(tag, async () => {
      await expect.poll(async () => (await readChat(client, sessionId)).runtime.sessionState).toBe('idle');
      const reply = replyFor(tag).join('').trim();
      expect((await streamed.jsonValue())[sessionId]?.trim(), 'What the window was sent').toBe(reply);
      const { entries } = await readChat(client, sessionId);
      expect(textOf(entries, 'assistant').trim(), 'The transcript').toBe(reply);
      return 'only its own text, in order';
    });
  }
});
