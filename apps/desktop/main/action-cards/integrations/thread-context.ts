import type { ThreadContext } from '@ostral/action-cards-core/action-card';
import type { McpCallTarget, WorkspaceMcpDispatcher } from '@ostral/action-cards-core/hook-contexts';
import { sleep } from '@ostral/core/async/delay';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { truncate } from '@ostral/core/text/truncate';
import { stripQuotedReply } from '@ostral/session-tools-core/replies/quoted-reply';

export const MAX_CONTEXT_MESSAGES = 5;
const MAX_CONTEXT_BODY_LENGTH = 2000;
const REPLY_CONTEXT_BACKOFF_MS = [0, 200, 600];

/** A message as a card shows it: without what it quotes, and shortened. */
export function contextBody(text: string): string {
  return truncate(stripQuotedReply(text.trim()), MAX_CONTEXT_BODY_LENGTH);
}

/** A read that nobody waits for: tried three times, whatever the failure. Answers nothing when all three fail. */
export async function readWithRetries(
  mcp: WorkspaceMcpDispatcher,
  target: McpCallTarget,
  args: Record<string, unknown>,
): Promise<unknown> {
  for (const waitMs of REPLY_CONTEXT_BACKOFF_MS) {
    if (waitMs > 0) await sleep(waitMs);
    const read = await mcp.call(target, args);
    if (read.ok) return read.value;
  }
  return undefined;
}

/** A read that somebody waits for. Answers nothing when it fails or is late; a late call runs on unheeded. */
export async function lookUp(
  mcp: WorkspaceMcpDispatcher,
  target: McpCallTarget,
  args: Record<string, unknown>,
  deadlineMs: number,
): Promise<unknown> {
  const read = await withDeadline(mcp.call(target, args), deadlineMs).catch(() => undefined);
  return read?.ok ? read.value : undefined;
}

/**
 * The fetcher for a new destination that has no conversation to show. Without one the card would keep the
 * previous recipient's messages and name.
 */
export async function emptyThreadContext(): Promise<ThreadContext> {
  return { messages: [], conversationLabel: null };
}
