import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { BridgeClient } from '@ostral/testkit/app-driver/bridge-client';
import { type ModelRequest, type ScriptedModel, text } from '@ostral/testkit/scripted-model';
import { expect } from '@playwright/test';

const TAGGED_MESSAGE = /recite-([a-z0-9]+)/g;

export const messageFor = (tag: string) => `recite-${tag}`;

/** The deltas of the reply to a tagged message. Each says whose it is and where it belongs. */
export const replyFor = (tag: string) => Array.from({ length: 40 }, (_, index) => `${tag}.${index} `);

/** What the model has not answered yet, if the request is a step of a turn. */
export function unansweredText({ body: { tools, messages } }: ModelRequest): string {
  const lastAnswer = messages.findLastIndex(({ role }) => role === 'assistant');
  return tools?.length ? JSON.stringify(messages.slice(lastAnswer + 1)) : '';
}

/** The tag of the newest message, if that is what the model is to answer. */
export function tagOf(request: ModelRequest): string | undefined {
  return [...unansweredText(request).matchAll(TAGGED_MESSAGE)].at(-1)?.[1];
}

/** Has the model answer every tagged message with its reply, once `ready` has settled. */
export function reciteTags(model: ScriptedModel, ready?: (tag: string) => Promise<void>): void {
  model.intercept(async (request) => {
    const tag = tagOf(request);
    if (!tag) return undefined;
    await ready?.(tag);
    return text(replyFor(tag), 5);
  });
}

/**
 * Keeps the scripted replies for the chats that hold `message`, until the result is called. Connecting an app starts
 * a chat that learns from it, which would otherwise take them.
 */
export function reserveScript(model: ScriptedModel, message: string): () => void {
  return model.intercept(({ raw }) => (raw.includes(message) ? undefined : 'Done.'));
}

export function textOf(entries: SessionEntry[], type: 'user' | 'assistant'): string {
  return entries
    .flatMap((entry) => (entry.type === type ? [entry.message.content] : []))
    .flatMap((content) =>
      typeof content === 'string' ? [{ type: 'text' as const, text: content }] : content,
    )
    .map((block) => (block.type === 'text' ? block.text : ''))
    .join('');
}

/** What the user is told went wrong. */
export function errorsOf(entries: SessionEntry[]): string[] {
  return entries.flatMap((entry) =>
    entry.type === 'system' && entry.subtype === 'ostral_error' ? [entry.message] : [],
  );
}

export async function readChat(client: BridgeClient, sessionId: string) {
  const session = await client.resource('sessions', 'get', { sessionId });
  if (!session) throw new Error(`The chat ${sessionId} is gone`);
  return session;
}

export async function createChat(client: BridgeClient, workspaceId: string): Promise<string> {
  return (await client.resource('sessions', 'create', { workspaceId })).id;
}

/** Sends a message and waits for its turn to end, however it does. Answers the rows that follow the message. */
export async function runTurn(
  client: BridgeClient,
  sessionId: string,
  message: string,
): Promise<SessionEntry[]> {
  await client.rpc('session.sendMessage', { sessionId, message });
  let rows: SessionEntry[] = [];
  const hasEnded = async () => {
    const { entries, runtime } = await readChat(client, sessionId);
    const sent = entries.findLastIndex((entry) => textOf([entry], 'user').includes(message));
    rows = sent < 0 ? [] : entries.slice(sent + 1);
    return runtime.sessionState === 'idle' && (textOf(rows, 'assistant') !== '' || errorsOf(rows).length > 0);
  };
  await expect.poll(hasEnded, { message: `The turn of "${message}" ends`, intervals: [100] }).toBe(true);
  return rows;
}

export const holdsReply = (entries: SessionEntry[], tag: string) =>
  textOf(entries, 'assistant').includes(replyFor(tag).join('').trim());

/** A turn that must be answered in full. */
export async function chat(client: BridgeClient, sessionId: string, tag: string): Promise<void> {
  const rows = await runTurn(client, sessionId, messageFor(tag));
  if (!holdsReply(rows, tag)) throw new Error(`No whole reply to ${tag}. ${errorsOf(rows).join(' ')}`);
}
