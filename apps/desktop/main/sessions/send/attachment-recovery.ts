/*
 * Offers a retry without inline files when a send failed because of their size, and writes the
 * note that the agent gets on that retry. Both exported functions first check the error code and
 * then whether the stored attachments of the transcript can explain it. The offer looks at the
 * code and options of the failed send, whereas the note takes the code from the setback of the
 * turn. The files themselves are not read here, only named with their places.
 */
import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';
import type { ErrorAction } from '@ostral/core/agent/typed-error';
import { describeAttachmentPlace } from '@ostral/core/sessions/attachment-context';
import type { SendMessageOptions } from '@ostral/core/sessions/pending-input';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import { onOneLine } from '@ostral/core/text/quoted-text';
import { truncate } from '@ostral/core/text/truncate';
import { isOstralErrorEntry } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import type { Turn } from '@ostral/core/transcript/turns';

const MAX_RECOVERY_ATTACHMENTS = 20;
/**
 * Counts only messages that have visible text.
 */
const RECENT_USER_MESSAGE_COUNT = 3;
const RECENT_USER_MESSAGE_MAX_LENGTH = 500;
const ATTACHMENT_PAYLOAD_RECOVERY_RETRY_ACTION: ErrorAction = {
  key: 'r',
  label: 'Retry with clean context',
  action: 'retry',
};

/** The failures that the same conversation would repeat, as it sends the same inline files again. */
const RECOVERY_REASONS = {
  request_too_large:
    'The previous attempt failed because the request, with its inline attachments, was too large for the model provider.',
  image_too_large:
    "The previous attempt failed because an inline image exceeded the model provider's size limit.",
};

type RecoverableCode = keyof typeof RECOVERY_REASONS;

function isRecoverableAttachmentPayloadErrorCode(code: string | undefined): code is RecoverableCode {
  // Looks at own keys only, so that a code such as toString, which every object inherits, does not
  // pass.
  return code !== undefined && Object.hasOwn(RECOVERY_REASONS, code);
}

/** Those of the newest row first, each file once. */
function collectRecentStoredAttachmentsFromTranscript(entries: readonly SessionEntry[]): StoredAttachment[] {
  // A Map keeps the order of insertion, so the first sighting, which is the newest, decides the
  // place of a file.
  const byKey = new Map<string, StoredAttachment>();
  // Only the rows are reversed; the attachments within one row keep their order.
  for (const attachment of entries
    .toReversed()
    .flatMap((entry) => (entry.type === 'user' && entry.ostral?.attachments) || [])) {
    // The same file can be attached in several rows. An empty ref or path falls through to the
    // next choice, as an absent one does.
    const key = attachment.ref || attachment.storedPath || attachment.id;
    if (!byKey.has(key)) byKey.set(key, attachment);
  }
  // Cut after the duplicates are gone, so that a file sent many times takes one of the twenty
  // places.
  return [...byKey.values()].slice(0, MAX_RECOVERY_ATTACHMENTS);
}

function hasStoredAttachmentEvidenceForError(
  code: RecoverableCode,
  attachments: readonly StoredAttachment[],
): boolean {
  // Any file can make a request too large, but only a picture can be an image that is too large.
  // An empty list never counts as evidence.
  return attachments.some(
    ({ type, mimeType }) => code === 'request_too_large' || type === 'image' || mimeType.startsWith('image/'),
  );
}

function collectRecentUserMessages(entries: readonly SessionEntry[]): string[] {
  // Rows without visible text drop out before the cut, so they do not use up one of the three
  // places. Length is counted in code points, so an emoji of two UTF-16 units counts once; a
  // longer text is cut at 497 to leave room for the dots.
  return entries
    .flatMap((entry) => (entry.type === 'user' && visibleSessionEntryText(entry)) || [])
    .slice(-RECENT_USER_MESSAGE_COUNT)
    .map((text) => text.replace(/\s+/g, ' '))
    .map((line) =>
      [...line].length > RECENT_USER_MESSAGE_MAX_LENGTH
        ? truncate(line, RECENT_USER_MESSAGE_MAX_LENGTH - 3, '...')
        : line,
    );
}

function describeAttachment(attachment: StoredAttachment): string[] {
  const { name, mimeType, size } = attachment;
  // Names and places are put on one line each, as a line break in a file name would otherwise look
  // like another item of the list.
  return [
    `- ${onOneLine(name)} (${mimeType}, ${size} bytes)`,
    ...describeAttachmentPlace(attachment).map(([label, value]) => `  ${label}: ${onOneLine(value)}`),
  ];
}

function formatAttachmentRecoveryContext(
  code: RecoverableCode,
  attachments: readonly StoredAttachment[],
  entries: readonly SessionEntry[],
): string {
  // Taken from the whole transcript, so the message that failed is among them if it has text.
  const recent = collectRecentUserMessages(entries).map((text) => `- ${onOneLine(text)}`);
  return [
    '<attachment_recovery>',
    RECOVERY_REASONS[code],
    'The user chose to retry this turn without the inline files of the earlier conversation, so that they are not sent again.',
    ...(recent.length > 0 ? ['Recent user turns before recovery:', ...recent] : []),
    'Available stored attachments:',
    ...attachments.flatMap(describeAttachment),
    'Use file tools to inspect only the specific pages, ranges, or excerpts needed.',
    '</attachment_recovery>',
  ].join('\n');
}

/** Null when attachments cannot explain the error, or when the failed send was itself a recovery. */
export function getAttachmentPayloadRecoveryRetryActions(
  errorCode: string,
  entries: readonly SessionEntry[],
  options: SendMessageOptions,
): ErrorAction[] | null {
  // The second check ends the loop: a send that already went without the files would gain nothing
  // from doing so again.
  if (!isRecoverableAttachmentPayloadErrorCode(errorCode) || options.attachmentRecoveryAttempt) return null;
  return hasStoredAttachmentEvidenceForError(errorCode, collectRecentStoredAttachmentsFromTranscript(entries))
    ? [ATTACHMENT_PAYLOAD_RECOVERY_RETRY_ACTION]
    : null;
}

/** What the agent is told when it is to finish a turn without the pictures and documents that made it fail. */
export function describeAttachmentRecovery(
  entries: readonly SessionEntry[],
  { setback }: Turn,
): OstralContextBlock | undefined {
  const code = setback && isOstralErrorEntry(setback) ? setback.errorCode : undefined;
  // From all rows, not only those of the failed turn, since files of earlier messages are sent
  // along with the conversation.
  const attachments = collectRecentStoredAttachmentsFromTranscript(entries);
  if (
    !isRecoverableAttachmentPayloadErrorCode(code) ||
    !hasStoredAttachmentEvidenceForError(code, attachments)
  )
    return undefined;
  // The evidence check has passed, so there is at least one attachment to list.
  const text = formatAttachmentRecoveryContext(code, attachments, entries);
  return createOstralContextBlock('attachment_recovery', text);
}
