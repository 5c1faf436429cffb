import type { SDKUserMessage } from '@anthropic-ai/claude-agent-sdk';
import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';
import {
  getLeadingSlashCommandName,
  guardLeadingSlash,
  isSlashCommand,
  shouldBypassOstralContextForSlashInvocation,
} from '@ostral/core/agent/slash-commands';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { buildUserMessageContextBlocks } from '../prompts/turn-context';
import { followSystemTimezone } from '../scheduler/follow-system-timezone';
import { loadAllSkills } from '../skills/skill-storage';
import { formatAccountLabels } from './account-labels';
import { type BackendConfig, sessionWorkingDirectory } from './backend-config';
import type { ChatOptions, MissedMessage } from './chat-options';
import { buildModelDispatchInput, compileModelDispatchInputToSDKMessages } from './dispatch/model-dispatch';
import { textToSDKMessage } from './message-queue';

interface UserTurn {
  text: string;
  attachments: FileAttachment[];
  options: ChatOptions;
  accountLabels: Record<string, string>;
}

/** For a text that may quote a stranger's mail, whose "@path" would send that file to the provider. */
function asClientComposed(message: SDKUserMessage): SDKUserMessage {
  return message.isSynthetic ? message : { ...message, client_composed: true };
}

/** What holds for each message: the time, the accounts and the working directory. */
export function buildStandardBlocks(
  config: BackendConfig,
  accountLabels: Record<string, string>,
): OstralContextBlock[] {
  followSystemTimezone();
  return buildUserMessageContextBlocks({
    now: new Date(),
    workspaceRootPath: config.workspace.rootPath,
    session: config.session && { ...config.session, workingDirectory: sessionWorkingDirectory(config) },
    accountsBlock: formatAccountLabels(accountLabels),
  });
}

function compile(turn: UserTurn, config: BackendConfig): SDKUserMessage[] {
  const {
    text,
    attachments,
    options: { modelContextBlocks = [], userMessageUuid, contextMessageUuid, isFromUser },
  } = turn;
  const hasAttachments = attachments.length > 0;
  // Skills are read from disk, so only when the text looks like a command.
  const skills = getLeadingSlashCommandName(text)
    ? loadAllSkills(config.workspace.rootPath, sessionWorkingDirectory(config))
    : [];
  if (shouldBypassOstralContextForSlashInvocation(text, skills, hasAttachments)) {
    if (modelContextBlocks.length > 0)
      throw new Error('Ostral model context cannot be attached to SDK slash-command invocations');
    return [textToSDKMessage(text.trim(), userMessageUuid)];
  }
  const standardBlocks = buildStandardBlocks(config, turn.accountLabels);
  const isCommand = isSlashCommand(text, skills, hasAttachments);
  const input = buildModelDispatchInput({
    humanText: isCommand ? text : guardLeadingSlash(text),
    attachments,
    context: [...standardBlocks, ...modelContextBlocks],
  });
  const messages = compileModelDispatchInputToSDKMessages(input, { userMessageUuid, contextMessageUuid });
  if (isCommand || isFromUser) return messages;
  return messages.map(asClientComposed);
}

/** Without it, the agent would carry out what the user has just stopped. */
const MISSED_MESSAGE_NOTE = createOstralContextBlock(
  'missed_message',
  "The user's message before this one was stopped, or failed, before you could answer it. Act on it only as far as what follows calls for it.",
);

/** The engine passes over a message that it did take up after all, which it knows by the uuid. */
function compileMissedMessage({ uuid, text, attachments, contextBlocks }: MissedMessage): SDKUserMessage[] {
  const message = buildModelDispatchInput({
    humanText: guardLeadingSlash(text),
    attachments,
    context: contextBlocks,
  });
  const note = buildModelDispatchInput({ humanText: '', context: [MISSED_MESSAGE_NOTE] });
  return [
    ...compileModelDispatchInputToSDKMessages(message, { userMessageUuid: uuid }).map(asClientComposed),
    ...compileModelDispatchInputToSDKMessages(note),
  ].map((compiled) => ({ ...compiled, shouldQuery: false }));
}

/** The messages that hand one turn to the engine. The last of them starts the turn. */
export function buildSDKUserMessages(turn: UserTurn, config: BackendConfig): SDKUserMessage[] {
  const missed = turn.options.missedMessages ?? [];
  const messages = [...missed.flatMap(compileMissedMessage), ...compile(turn, config)];
  const { priority } = turn.options;
  // The engine sorts its queue by priority: an urgent message alone would overtake its own context and attachments.
  return priority ? messages.map((message) => ({ ...message, priority })) : messages;
}

/** What the latest of them that is not the user's own says. */
export function contextIn(messages: readonly SDKUserMessage[]): string {
  const { content = '' } = messages.findLast(({ isSynthetic }) => isSynthetic)?.message ?? {};
  if (typeof content === 'string') return content;
  return content.flatMap((block) => (block.type === 'text' ? block.text : [])).join('\n');
}
