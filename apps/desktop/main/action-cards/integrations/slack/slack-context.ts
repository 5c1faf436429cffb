/*
 * Reads the recent messages of a Slack conversation for a card and, when the card replies in a
 * thread, that thread as well. `makeSlackContextFetcher` returns the function that does the
 * reading; both answers are normalized into `SlackMessage` pairs, and the thread is merged in by
 * its timestamp. The `ts` is carried beside each message because the merge needs it, and it is
 * dropped from the final result. A read that gives no answer is logged and treated as empty, so
 * the other one can still be shown.
 */
import type { ContextMessage } from '@ostral/action-cards-core/context-message';
import type { CreateContext } from '@ostral/action-cards-core/hook-contexts';
import type { ContextFetcher } from '@ostral/action-cards-core/integration';
import type { MessagingDestination } from '@ostral/action-cards-core/params/messaging-destination';
import { slackMessageTime } from '@ostral/action-cards-core/slack-thread';
import { isRecord } from '@ostral/core/json/is-record';
import { fieldsOf, listOf, textOf } from '@ostral/core/json/loose-values';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { accountTools } from '../account-tools';
import { contextBody, MAX_CONTEXT_MESSAGES } from '../thread-context';
import { SLACK, SLACK_CHANNEL_ID_REGEX } from './slack-routing';

const MAX_THREAD_CONTEXT_MESSAGES = 50;
const ATTACHMENT_TYPES = { 'image/': 'img', 'video/': 'video', 'audio/': 'audio' };

type Fields = Record<string, unknown>;

/** `ts` is Slack's id of a message, and also its time in seconds. */
interface SlackMessage {
  ts: string;
  message: ContextMessage;
}

/**
 * Reduces the MIME type to a coarse kind by its prefix: "image/png" becomes 'img', and
 * "application/pdf" or a missing type becomes 'file'.
 */
function slackAttachments(files: unknown): NonNullable<ContextMessage['attachments']> {
  return listOf(files)
    .filter(isRecord)
    .map(({ mimetype, name }) => ({
      type:
        Object.entries(ATTACHMENT_TYPES).find(([prefix]) => textOf(mimetype).startsWith(prefix))?.[1] ??
        'file',
      mimetype: textOf(mimetype) || undefined,
      filename: textOf(name) || undefined,
    }));
}

/**
 * The count can be higher than the number of replies attached, since it may include replies that
 * were not read. A count of zero is left out.
 */
function withReplies(message: ContextMessage, replyCount: unknown, replies: SlackMessage[]): ContextMessage {
  return {
    ...message,
    ...(typeof replyCount === 'number' && replyCount > 0 && { replyCount }),
    ...(replies.length > 0 && { threadReplies: replies.map((reply) => reply.message) }),
  };
}

function normalizeSlackMessages(items: unknown): SlackMessage[] {
  return listOf(items).flatMap((entry) => {
    const item = fieldsOf(entry);
    const attachments = slackAttachments(item.files);
    const body = contextBody(textOf(item.body));
    // A message that consists of files alone is kept, with an empty body.
    if (!body && attachments.length === 0) return [];
    const ts = String(item.ts ?? '');
    const message: ContextMessage = {
      senderId: textOf(item.senderId) || null,
      senderName: textOf(item.senderName) || null,
      body,
      timestamp: slackMessageTime(ts),
      ...(item.fromSelf === true && { fromSelf: true }),
      ...(attachments.length > 0 && { attachments }),
    };
    // Replies have the same shape as messages, so they are normalized by the same function. The
    // recursion ends at a message without replies.
    const replies = normalizeSlackMessages(fieldsOf(item.thread).replies);
    return [{ ts, message: withReplies(message, item.replyCount, replies) }];
  });
}

/** Puts the answered thread among the channel's latest messages, however old its parent is. */
function mergeRepliedThread(latest: SlackMessage[], thread: Fields, threadTs: string): SlackMessage[] {
  const read = normalizeSlackMessages(thread.messages);
  const parent = read.find(({ ts }) => ts === threadTs);
  // Without its parent the thread cannot be placed, so the channel's messages stay as they were.
  // This also covers a thread read that came back empty.
  if (!parent) return latest;
  const replies = read.filter((message) => message !== parent);
  // Prefers the totals that Slack reports, as the read is limited: with a total of 120 and 49
  // replies read, the card says 120.
  const count = thread.totalReplyCount ?? parent.message.replyCount ?? replies.length;
  // The parent may also be among the latest messages. Taking that copy out keeps it from appearing
  // twice.
  const others = latest.filter(({ ts }) => ts !== threadTs);
  // `latest` is ordered oldest first, so the parent goes in front of the first newer message: 200
  // lands between 100 and 300. When nothing is newer the index is -1, which `toSpliced` would
  // count from the end, so the parent is appended instead.
  const firstLater = others.findIndex(({ ts }) => Number(ts) > Number(threadTs));
  return others.toSpliced(firstLater < 0 ? others.length : firstLater, 0, {
    ts: threadTs,
    message: withReplies(parent.message, count, replies),
  });
}

export function makeSlackContextFetcher(
  { mcp, logger }: CreateContext,
  account: string,
  destination: MessagingDestination,
  threadTs?: string,
): ContextFetcher | undefined {
  if (destination.mode === 'new_conversation') return undefined;
  const { chatId, label } = destination;
  // The chat may be given by id, such as "C012AB", or by name, such as "general", and the tool
  // takes these under different arguments.
  const channelArg = SLACK_CHANNEL_ID_REGEX.test(chatId) ? 'channel_id' : 'channel_name';

  async function readConversation(read: 'channel' | 'thread', args: Fields): Promise<Fields> {
    const answer = await accountTools(mcp, SLACK, account).read('slack_get_conversation', {
      [channelArg]: chatId,
      ...args,
    });
    if (answer === undefined)
      logger.warn('slack.context_fetch.exhausted', { account, read, channelArg, hasLabel: Boolean(label) });
    return fieldsOf(answer);
  }

  return async () => {
    // The two reads do not depend on each other and run side by side. When the card replies in a
    // thread, the channel read leaves threads unexpanded, since the thread that matters has a read
    // of its own. Without a thread the second result is undefined and defaults to an empty record.
    const [channel, thread = {}] = await Promise.all([
      readConversation('channel', {
        message_count: MAX_CONTEXT_MESSAGES,
        ...(threadTs && { expand_threads: false }),
      }),
      threadTs
        ? readConversation('thread', { message_count: MAX_THREAD_CONTEXT_MESSAGES, thread_ts: threadTs })
        : undefined,
    ]);
    // The newest messages come first in the answer, so the cut is made before the reversal.
    // `mergeRepliedThread` relies on the resulting order.
    const latest = normalizeSlackMessages(channel.messages).slice(0, MAX_CONTEXT_MESSAGES).reverse();
    return {
      messages: (threadTs ? mergeRepliedThread(latest, thread, threadTs) : latest).map(
        ({ message }) => message,
      ),
      conversationLabel:
        trimmedText(channel.conversationLabel) ?? trimmedText(thread.conversationLabel) ?? null,
    };
  };
}
