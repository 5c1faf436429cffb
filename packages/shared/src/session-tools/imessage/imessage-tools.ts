/*
 * Gives the agent three tools on the Messages database: one finds a group's chat ID by its
 * members, one reads a conversation and one searches the newest messages. Each passes its input
 * and the shared query function to the modules under imessage, which answer with data and a status
 * or reason. The functions here turn that outcome into text and decide whether the agent sees it
 * as an error. Nothing here sends a message.
 */
import { tool } from '@ostral/claude-agent-sdk/tools';
import { onOneLine, quoteName } from '@ostral/core/text/quoted-text';
import { timeForAgent } from '@ostral/core/text/time-for-agent';
import { z } from 'zod';
import { type ChatDbQuery, type ChatReadFailure, queryChatDb } from '../../imessage/chat-db';
import { findChatByMembers, type GroupChatOutcome } from '../../imessage/find-chat';
import { readChatMessages, SEARCH_FETCH_LIMIT, searchChatMessages } from '../../imessage/read-messages';
import { resolveIMessageTarget } from '../../imessage/targets';
import type { SessionToolFamily } from '../tool-family';
import { errorResult, type ToolResult, textResult } from '../tool-result';

const NAME_THE_HANDLES =
  'Senders appear as phone numbers or addresses: turn them into names through the contacts file before you show them to the user.';

/**
 * The Record type demands a text for each reason, so a reason added to ChatReadFailure does not
 * type-check until it has one here.
 */
const READ_FAILURE_MESSAGES: Record<ChatReadFailure, string> = {
  no_match: 'No matching messages were found.',
  access_denied:
    'Ostral lacks Full Disk Access, so it cannot read Messages. Tell the user to grant it in System Settings > Privacy & Security > Full Disk Access, to the terminal if Ostral was started there, and do not retry until they have.',
  unsupported_os: 'Messages can only be read on macOS.',
  timeout: 'Reading the Messages database took too long. Try again in a moment.',
  unavailable: 'The Messages database could not be read.',
  malformed: 'The Messages database gave an answer that could not be understood.',
};

function answerLines(lines: string[], reason: 'resolved' | ChatReadFailure): ToolResult {
  if (reason === 'resolved') return textResult(lines.join('\n'));
  // Finding nothing is a valid answer to a read, so it alone is not marked as an error. Any lines
  // passed in are dropped in both cases.
  return (reason === 'no_match' ? textResult : errorResult)(READ_FAILURE_MESSAGES[reason]);
}

function answerGroupChat(outcome: GroupChatOutcome): ToolResult {
  // There is no default branch, so that under strict checks a new status without a case is a type
  // error and does not end in an undefined result.
  switch (outcome.status) {
    case 'resolved': {
      // A chat without a name has an empty or missing displayName, and then the answer ends after
      // the members.
      const name = outcome.displayName ? ` (named ${quoteName(outcome.displayName)})` : '';
      return textResult(
        `Found the group chat. Use this chatId as the imessage_send destination:\n${outcome.chatId}\nMembers: ${outcome.memberHandles.join(', ')}${name}`,
      );
    }
    case 'ambiguous':
      return errorResult(
        `More than one chat has exactly these members (${outcome.chatIds.join(', ')}). Open the intended one in Messages and use its chat ID — do not guess.`,
      );
    // Unlike an empty read this is an error, since without a chat ID the agent has no destination
    // to go on with.
    case 'not_found':
      return errorResult(
        'No existing group chat has exactly these members. macOS cannot create a new iMessage group from the desktop — ask the user to create the group once in Messages, then send to it.',
      );
    case 'failed':
      return errorResult(READ_FAILURE_MESSAGES[outcome.reason]);
  }
}

/**
 * The query function is a parameter, so that the tools can run with another platform or command
 * runner than the default one.
 */
export function createIMessageTools(query: ChatDbQuery) {
  return [
    tool(
      'imessage_find_chat',
      'Find an existing Messages group chat by its exact members. It returns the chat ID to use as the destination of a send, and only for an exact match: a larger or smaller group never matches. It does not create a group.',
      {
        recipients: z
          .array(z.string().min(1))
          .min(2)
          .describe('Phone numbers or email addresses of the group members, without the user'),
      },
      async ({ recipients }) => answerGroupChat(await findChatByMembers(recipients, query)),
    ),
    tool(
      'imessage_read_messages',
      `Read the last several messages of one Messages conversation, each with its sender and time. ${NAME_THE_HANDLES}`,
      {
        chat: z
          .string()
          .min(1)
          .describe(
            'A chat ID from imessage_find_chat, or a phone number or email for a one-to-one conversation',
          ),
      },
      async ({ chat }) => {
        const target = resolveIMessageTarget(chat);
        // Input that is no destination is turned away before the database is queried.
        if (target.kind === 'unsendable')
          return errorResult(`"${chat}" is not a chat ID, phone number, or email.`);
        const { messages, reason } = await readChatMessages(target, query);
        // The user's own messages are told by fromSelf, whatever their handle says. Each body is
        // put on one line, so that one line of the answer is one message and a body cannot imitate
        // the next.
        const lines = messages.map(
          ({ fromSelf, handle, timestamp, body }) =>
            `${fromSelf ? 'You' : (handle ?? 'Unknown')} [${timeForAgent(timestamp)}]: ${onOneLine(body)}`,
        );
        return answerLines(lines, reason);
      },
    ),
    tool(
      'imessage_search_messages',
      `Search the newest ${SEARCH_FETCH_LIMIT} messages in Messages for a text, ignoring case, optionally within the last N hours. ${NAME_THE_HANDLES}`,
      {
        query: z.string().min(1).describe('The text to find'),
        hoursBack: z.number().int().positive().optional().describe('Only messages of the last N hours'),
        limit: z.number().int().positive().max(100).default(25).describe('Most matches to return'),
      },
      async ({ query: term, ...options }) => {
        // The input's query is renamed to term, as it would otherwise hide the database function
        // of the same name. The remaining options are the limit, 25 unless given, and hoursBack,
        // which may be absent.
        const { matches, reason } = await searchChatMessages(term, options, query);
        // A match without a chat name is labelled "DM".
        const lines = matches.map(
          ({ timestamp, chatName, sender, body }) =>
            `[${timeForAgent(timestamp)}] ${chatName ? quoteName(chatName) : 'DM'} — ${sender}: ${onOneLine(body)}`,
        );
        // An earlier message may match, too.
        const scope = `Only the newest ${SEARCH_FETCH_LIMIT} messages were searched.`;
        // This is answered before answerLines, whose text for no_match does not say how far back
        // the search went.
        if (reason === 'no_match') return textResult(`No match. ${scope}`);
        // The heading is built even when the search failed, but answerLines uses the lines only
        // for a resolved one.
        return answerLines([`The latest matches, at most ${options.limit}. ${scope}`, ...lines], reason);
      },
    ),
  ];
}

export const iMessageTools: SessionToolFamily = {
  localApp: 'imessage',
  // The scope is ignored, because the tools need neither the session nor its callbacks, only the
  // database.
  createTools: () => createIMessageTools(queryChatDb),
};
