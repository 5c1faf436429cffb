/*
 * Turns rows of the engine's transcript into the application's session entries, or into null where
 * a row is not shown. A row passes through asMessageRow, engine padding is dropped, and the row's
 * type then picks a projection. User rows go further: their text is cleaned, classifySdkUserEntry
 * names their kind, and the kind decides whether they are hidden, become a task notification or
 * stay user entries, where known skills get badges. Session and parent ids are brought to one
 * spelling on the way. No state is kept between rows, so each is projected by itself.
 */
import {
  buildSlashSkillBadges,
  type SlashCommandSkill,
  unguardLeadingSlash,
} from '@ostral/core/agent/slash-commands';
import { isRecord } from '@ostral/core/json/is-record';
import { optionalNumber, optionalString } from '@ostral/core/json/loose-values';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { isFilesOnlyText } from '@ostral/core/sessions/attachment-context';
import { buildGoalStatusEntry } from '@ostral/core/sessions/goal-commands';
import { unescapeTagText } from '@ostral/core/text/escape-markup';
import { mergeContentBadges } from '@ostral/core/transcript/content-badge';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { isSystemSubtype } from '@ostral/core/transcript/system-subtypes';
import type { OstralUserPresentation } from '@ostral/core/transcript/user-presentation';
import {
  asMessageRow,
  classifySdkUserEntry,
  type EngineRow,
  messageText,
  tagText,
} from './classify-user-row';

export interface ProjectionContext {
  /** Known skills; a slash command that names one gets a badge. */
  skills?: readonly SlashCommandSkill[];
}

/**
 * Anchored at both ends, so a message that merely quotes the marker among other words is kept.
 */
const INTERRUPTION_MARKER = /^\[Request interrupted by user( for tool use)?\]$/;

const COMPACT_METADATA_KEYS = {
  preTokens: 'pre_tokens',
  postTokens: 'post_tokens',
  durationMs: 'duration_ms',
  preservedSegment: 'preserved_segment',
};

/**
 * Engine rows keep every field they came with, so past the checks of each kind below their shape is the
 * engine's promise. This is the one place where that promise is taken on trust.
 */
const asEntry = (row: object) => row as SessionEntry;

/**
 * The row's own id wins, in either spelling; the id passed in serves rows that name no session.
 */
function sessionIdOf(row: EngineRow, sdkSessionId: string): string {
  return optionalString(row.session_id) ?? optionalString(row.sessionId) ?? sdkSessionId;
}

function normalizeCommonTranscriptFields(row: EngineRow, sdkSessionId: string): EngineRow {
  const { sessionId: _camelCase, parentToolUseId, ...normalized } = row;
  normalized.session_id = sessionIdOf(row, sdkSessionId);
  // The test is for the key and not its value: a parent_tool_use_id already there stays, even when
  // null. Otherwise the camelCase one is taken over, and null stands for no parent.
  if (!('parent_tool_use_id' in row)) normalized.parent_tool_use_id = optionalString(parentToolUseId) ?? null;
  return normalized;
}

function normalizeCompactMetadata(metadata: EngineRow): EngineRow {
  const normalized = { ...metadata };
  for (const [camelCase, snakeCase] of Object.entries(COMPACT_METADATA_KEYS)) {
    // A snake_case value already there wins. The camelCase key is then set to undefined so that
    // withoutUndefined removes it: { preTokens: 5, trigger: 'auto' } becomes { pre_tokens: 5,
    // trigger: 'auto' }.
    if (normalized[snakeCase] === undefined) normalized[snakeCase] = metadata[camelCase];
    normalized[camelCase] = undefined;
  }
  return withoutUndefined(normalized);
}

function parseTaskNotificationUsage(text: string): EngineRow | undefined {
  const usageText = tagText(text, 'usage') ?? '';
  // A missing tag is parsed as an empty text and gives NaN; the count is left out when
  // optionalNumber returns undefined for that.
  const count = (tag: string) => optionalNumber(Number.parseInt(tagText(usageText, tag) ?? '', 10));
  const usage = withoutUndefined({
    totalTokens: count('total_tokens'),
    toolUses: count('tool_uses'),
    durationMs: count('duration_ms'),
  });
  return Object.keys(usage).length > 0 ? usage : undefined;
}

function projectTaskNotification(row: EngineRow, text: string, sdkSessionId: string): EngineRow | null {
  const taskId = tagText(text, 'task-id');
  if (!optionalString(row.uuid) || !taskId) return null;
  return withoutUndefined({
    type: 'system',
    subtype: 'task_notification',
    uuid: row.uuid,
    session_id: sessionIdOf(row, sdkSessionId),
    taskId,
    originToolUseId: tagText(text, 'tool-use-id'),
    outputFile: tagText(text, 'output-file'),
    status: tagText(text, 'status'),
    summary: unescapeTagText(tagText(text, 'summary') ?? '') || undefined,
    usage: parseTaskNotificationUsage(text),
  });
}

function applyProjectedUserBadges(row: EngineRow, text: string, { skills }: ProjectionContext): EngineRow {
  const badges = skills?.length && text.includes('/') ? buildSlashSkillBadges(text, skills) : [];
  if (badges.length === 0) return row;
  const ostral: OstralUserPresentation = isRecord(row.ostral) ? row.ostral : {};
  // Badges already on the row are merged with the new ones, and the row is copied, not changed.
  return { ...row, ostral: { ...ostral, badges: mergeContentBadges(ostral.badges ?? [], badges) } };
}

/**
 * The engine's file has the text as it was sent, with a blank before a "/" that starts no command, and with words for a
 * message that has none.
 */
function asTyped(message: EngineRow): EngineRow {
  const { content } = message;
  if (typeof content === 'string') return { ...message, content: unguardLeadingSlash(content) };
  if (!Array.isArray(content)) return message;
  return {
    ...message,
    content: content.flatMap((block) => {
      if (!isRecord(block) || typeof block.text !== 'string') return block;
      // flatMap takes [] as no block at all, so words that only stand in for files vanish, while
      // the message itself remains.
      return isFilesOnlyText(block.text) ? [] : { ...block, text: unguardLeadingSlash(block.text) };
    }),
  };
}

/** Of a file that the agent was shown, what kind it is. The pictures of a few weeks are too much for a window, or for one text. */
function withoutShownFiles(blocks: unknown): unknown {
  if (!Array.isArray(blocks)) return blocks;
  return blocks.map((block) => {
    if (!isRecord(block)) return block;
    if (block.type === 'image' || block.type === 'document') return { type: block.type };
    // A tool result holds blocks of its own, so the same is done one level down. A result that is
    // a plain string comes back unchanged from the check at the top.
    return block.type === 'tool_result' ? { ...block, content: withoutShownFiles(block.content) } : block;
  });
}

function projectUserRow(row: EngineRow, sdkSessionId: string, context: ProjectionContext): EngineRow | null {
  if (!isRecord(row.message)) return null;
  // Cleaned before it is classified, so that the classification and the projected message start
  // from the same text.
  const message = asTyped(row.message);
  const rowClass = classifySdkUserEntry(row, message);
  switch (rowClass.kind) {
    case 'hidden':
      return null;
    case 'task-notification':
      return projectTaskNotification(row, rowClass.text, sdkSessionId);
    case 'tool-result': {
      // The engine keeps the result a second time.
      const { toolUseResult: _copy, ...result } = row;
      const content = withoutShownFiles(message.content);
      return normalizeCommonTranscriptFields({ ...result, message: { ...message, content } }, sdkSessionId);
    }
    case 'visible-user':
      return applyProjectedUserBadges(
        normalizeCommonTranscriptFields({ ...row, message }, sdkSessionId),
        messageText(message),
        context,
      );
    case 'visible-command':
    case 'legacy-context': {
      // One text block takes the place of the whole content. The badges are sought in that same
      // text, since their positions must fit what is shown.
      const rewritten = { ...row, message: { ...message, content: [{ type: 'text', text: rowClass.text }] } };
      return applyProjectedUserBadges(
        normalizeCommonTranscriptFields(rewritten, sdkSessionId),
        rowClass.text,
        context,
      );
    }
  }
}

function projectSystemRow(row: EngineRow, sdkSessionId: string): EngineRow | null {
  if (!optionalString(row.uuid) || !isSystemSubtype(row.subtype)) return null;
  // The normalizer sets a parent on every row, which system entries go without, so it is taken off
  // again.
  const { parent_tool_use_id: _parent, ...normalized } = normalizeCommonTranscriptFields(row, sdkSessionId);
  if (row.subtype !== 'compact_boundary') return normalized;
  const { compactMetadata, ...boundary } = normalized;
  // The snake_case field is preferred where both are records. A boundary with neither is hidden.
  const metadata = [boundary.compact_metadata, compactMetadata].find(isRecord);
  return metadata ? { ...boundary, compact_metadata: normalizeCompactMetadata(metadata) } : null;
}

function projectGoalStatusRow(row: EngineRow, sdkSessionId: string): SessionEntry | null {
  const report = row.attachment;
  if (!isRecord(report) || report.type !== 'goal_status') return null;
  const uuid = optionalString(row.uuid);
  const condition = optionalString(report.condition);
  // The type of met is checked and not its truth, since false is a valid report and differs from a
  // missing value.
  if (!uuid || !condition || typeof report.met !== 'boolean') return null;
  const entry = buildGoalStatusEntry({
    uuid,
    sessionId: sessionIdOf(row, sdkSessionId),
    condition,
    met: report.met,
    sentinel: report.sentinel === true,
    reason: optionalString(report.reason),
    iterations: optionalNumber(report.iterations),
    durationMs: optionalNumber(report.durationMs),
    tokens: optionalNumber(report.tokens),
    timestamp: optionalString(row.timestamp),
  });
  return entry ?? null;
}

/**
 * After a stop or a failed request the engine pads its history with rows that neither the user nor a model wrote.
 * The application has rows of its own for both.
 */
function isEnginePadding({ type, message, isApiErrorMessage }: EngineRow): boolean {
  if (!isRecord(message)) return false;
  if (type === 'user') return INTERRUPTION_MARKER.test(messageText(message));
  // The model name alone is not enough: a '<synthetic>' row with other text and no error flag
  // passes.
  return (
    message.model === '<synthetic>' &&
    (isApiErrorMessage === true || messageText(message) === 'No response requested.')
  );
}

function projectRow(row: EngineRow, sdkSessionId: string, context: ProjectionContext): object | null {
  // This comes before the switch, since padding has the same types as the conversation and would
  // be projected as part of it.
  if (isEnginePadding(row)) return null;
  switch (row.type) {
    case 'user':
      return projectUserRow(row, sdkSessionId, context);
    case 'assistant':
      return optionalString(row.uuid) && isRecord(row.message)
        ? normalizeCommonTranscriptFields(row, sdkSessionId)
        : null;
    case 'system':
      return projectSystemRow(row, sdkSessionId);
    case 'attachment':
      // Of the attachments that asMessageRow has not turned into user rows, only goal reports can
      // give an entry.
      return projectGoalStatusRow(row, sdkSessionId);
    default:
      return null;
  }
}

/** Null for a row that is not shown, or that lacks what its kind needs. */
export function projectSdkStoreRowToOstralTranscriptEntry(
  row: unknown,
  sdkSessionId: string,
  context: ProjectionContext = {},
): SessionEntry | null {
  const projected = isRecord(row) ? projectRow(asMessageRow(row), sdkSessionId, context) : null;
  return projected && asEntry(projected);
}

/** Row by row, so that no more is held than what is kept of them. */
export async function projectSdkStoreRowsToOstralTranscript(
  rows: AsyncIterable<unknown>,
  sdkSessionId: string,
  context: ProjectionContext = {},
): Promise<SessionEntry[]> {
  const entries: SessionEntry[] = [];
  for await (const row of rows) {
    const entry = projectSdkStoreRowToOstralTranscriptEntry(row, sdkSessionId, context);
    // Hidden rows leave no gap: the entries keep the order of the rows, but their indexes differ
    // from the rows' once one is skipped.
    if (entry) entries.push(entry);
  }
  return entries;
}
