import { isShellTool } from '../engine-tool-names';

const SCRIPTING_TOOL = /\b(osascript|osacompile)\b/;
// The quote may be escaped, as it is inside a double-quoted shell argument.
const MESSAGES_APP =
  /\bapp(lication)?\s*(\(\s*)?(id\s+)?\\?["']?(messages|com\.apple\.ichat|com\.apple\.mobilesms)/;
const SEND = /\bsend\b/;

const REASON =
  "Sending a message by driving Messages.app with osascript bypasses the user's approval and is forbidden. An iMessage/SMS send — including a group chat — goes through an `imessage_send` action card (create_action_card), the only approved send path. Use osascript only for non-send operations (reads, lookups).";

/** The reason to refuse a shell command that would send a text message without the user's approval. */
export function checkRawMessageSend(toolName: string, input: Record<string, unknown>): string | undefined {
  if (!isShellTool(toolName) || typeof input.command !== 'string') return undefined;
  const command = input.command.toLowerCase();
  return [SCRIPTING_TOOL, MESSAGES_APP, SEND].every((pattern) => pattern.test(command)) ? REASON : undefined;
}
