import { isRecord } from '@ostral/core/json/is-record';
import { optionalString } from '@ostral/core/json/loose-values';
import { stripLeadingAttachmentContext } from '@ostral/core/sessions/attachment-context';

/** One parsed line of the engine's transcript. Nothing about its shape is certain. */
export type EngineRow = Record<string, unknown>;

type UserRowClass =
  | { kind: 'hidden' | 'visible-user' | 'tool-result' }
  | { kind: 'task-notification' | 'visible-command' | 'legacy-context'; text: string };

/**
 * What reaches the engine while it is at work goes into its file as an attachment of the running turn, though it is a
 * message like any other. This gives it the shape of one.
 */
export function asMessageRow(row: EngineRow): EngineRow {
  const { attachment, rendered: _rendered, ...rest } = row;
  if (!isRecord(attachment) || attachment.type !== 'queued_command') return row;
  const { prompt, source_uuid: uuid = row.uuid, isMeta, origin, commandMode } = attachment;
  const message = { role: 'user', content: prompt };
  // The reports of background tasks have a mode of their own.
  const promptSource = commandMode === 'prompt' ? 'sdk' : undefined;
  return { ...rest, type: 'user', uuid, isMeta, origin, promptSource, message };
}

/** Earlier versions put their context in front of the user's words, in one message. */
const OSTRAL_CONTEXT_PREFIX = "**USER'S DATE AND TIME:";
const CONTROL_ENVELOPE_ROOTS = new Set([
  'command-name',
  'session_state',
  'sources',
  'contacts',
  'team-memory',
  'working_directory',
  'skill',
  'task-notification',
]);
const HIDDEN: UserRowClass = { kind: 'hidden' };

/** The trimmed text between the first opening tag of that name and its closing tag; absent when empty. */
export function tagText(text: string, tag: string): string | undefined {
  const opening = text.indexOf(`<${tag}>`);
  if (opening < 0) return undefined;
  const start = opening + tag.length + 2;
  const end = text.indexOf(`</${tag}>`, start);
  return end < 0 ? undefined : text.slice(start, end).trim() || undefined;
}

export function messageText({ content }: EngineRow): string {
  if (!Array.isArray(content)) return optionalString(content) ?? '';
  return content
    .map((block) =>
      isRecord(block) ? (optionalString(block.text) ?? optionalString(block.content) ?? '') : '',
    )
    .join('\n');
}

function extractLegacyCombinedOstralContextHumanTextFromText(text: string): string | undefined {
  if (!text.startsWith(OSTRAL_CONTEXT_PREFIX)) return undefined;
  const lastClosingTag = text.lastIndexOf('</');
  const tagEnd = lastClosingTag < 0 ? -1 : text.indexOf('>', lastClosingTag);
  return tagEnd < 0 ? '' : stripLeadingAttachmentContext(text.slice(tagEnd + 1).trim()).trim();
}

function isControlEnvelope(text: string): boolean {
  const root = /^\s*<([A-Za-z][\w:-]*)[\s>]/.exec(text)?.[1];
  return root !== undefined && (root.startsWith('local-command-') || CONTROL_ENVELOPE_ROOTS.has(root));
}

function hasToolResult({ content }: EngineRow): boolean {
  return Array.isArray(content) && content.some((block) => isRecord(block) && block.type === 'tool_result');
}

/** Tells what the user typed from what the engine and the application wrote in the user's name. */
export function classifySdkUserEntry(row: EngineRow, message: EngineRow): UserRowClass {
  if (row.isMeta === true || row.isSidechain === true || row.isCompactSummary === true || 'teamName' in row) {
    return HIDDEN;
  }
  const origin = isRecord(row.origin) ? optionalString(row.origin.kind) : undefined;
  const isForeign = origin !== undefined && origin !== 'human' && origin !== 'user';
  // Tool output can quote any of the markers below, so its text says nothing about the row.
  if (hasToolResult(message)) return isForeign ? HIDDEN : { kind: 'tool-result' };

  const text = messageText(message);
  const legacyText = extractLegacyCombinedOstralContextHumanTextFromText(text);
  // A user can quote the markers as well. Only what the application sent has this source, never a row of the engine's making.
  if (row.promptSource === 'sdk' && !isForeign && legacyText === undefined) return { kind: 'visible-user' };
  if (
    text.trimStart().startsWith('<task-notification>') &&
    (origin === 'task-notification' || tagText(text, 'task-id'))
  ) {
    return { kind: 'task-notification', text };
  }
  const commandName = /<command-name>([^<]*)<\/command-name>/.exec(text)?.[1]?.trim();
  if (commandName) {
    // Changing the model of a running engine is recorded as a command that nobody gave.
    if (row.noCommandRan === true) return HIDDEN;
    const command = commandName.startsWith('/') ? commandName : `/${commandName}`;
    if (command === '/compact') return HIDDEN;
    const args = tagText(text, 'command-args');
    return { kind: 'visible-command', text: args ? `${command} ${args}` : command };
  }
  if (/<local-command-[a-z-]+>/.test(text)) return HIDDEN;
  if (legacyText !== undefined) return legacyText ? { kind: 'legacy-context', text: legacyText } : HIDDEN;
  return isForeign || isControlEnvelope(text) ? HIDDEN : { kind: 'visible-user' };
}
