/*
 * Builds the AppleScript that has Messages send one text, with body and recipient quoted the same
 * way before they are joined in.
 */
import type { IMessageTarget } from '@ostral/shared/imessage/targets';

export type SendableTarget = Exclude<IMessageTarget, { kind: 'unsendable' }>;

/** Every text from outside enters the script through this. */
function appleScriptString(text: string): string {
  // One pass escapes both characters, so a backslash added for a quote isn't escaped again: a"b
  // becomes a\"b.
  return `"${text.replace(/[\\"]/g, '\\$&')}"`;
}

/** A chat has its own service. */
function recipientClause(target: SendableTarget, service: 'imessage' | 'sms'): string {
  if (target.kind === 'chat') return `chat id ${appleScriptString(target.chatId)}`;
  return `buddy ${appleScriptString(target.handle)} of (1st service whose service type = ${service === 'sms' ? 'SMS' : 'iMessage'})`;
}

export function buildSendScript(body: string, target: SendableTarget, service: 'imessage' | 'sms'): string {
  return [
    'tell application "Messages"',
    `    send ${appleScriptString(body)} to ${recipientClause(target, service)}`,
    'end tell',
  ].join('\n');
}
