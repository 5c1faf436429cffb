import { onOneLine } from '../text/quoted-text';
import { timeOfChange } from '../text/time-of-change';
import type { StoredAttachment } from '../transcript/stored-attachment';
import { UNREADABLE_REASONS } from '../transcript/unreadable-reason';

export type AttachmentContextDescriptor = Pick<StoredAttachment, 'name'> &
  Partial<
    Pick<
      StoredAttachment,
      | 'ref'
      | 'storedPath'
      | 'originalPath'
      | 'modifiedAt'
      | 'markdownPath'
      | 'unreadable'
      | 'wasResized'
      | 'pageCount'
    >
  >;

// "Session file" is found in older transcripts only.
const ATTACHMENT_CONTEXT_DETAIL_LABELS = [
  'Session ref',
  'Session file',
  'Stored at',
  'Copy of',
  'Markdown version',
  'UTF-8 version',
  'Note',
];

/** One attachment context block at the very start of a text. */
const SDK_ATTACHMENT_CONTEXT_BLOCK_STRIP_PATTERN = new RegExp(
  String.raw`^\[Attached file:[^\n\]]+\](?:\n+\[(?:${ATTACHMENT_CONTEXT_DETAIL_LABELS.join('|')}):[^\n\]]+\])+(?:\n{2,}|$)`,
);

export function hasAttachmentFileRoute(
  attachment: Pick<AttachmentContextDescriptor, 'ref' | 'storedPath'>,
): boolean {
  return Boolean(attachment.ref || attachment.storedPath);
}

/** Each thing that there is to say about the place of an attachment, with its label. */
export function describeAttachmentPlace(attachment: AttachmentContextDescriptor): [string, string][] {
  const { ref, storedPath, originalPath, modifiedAt, markdownPath, unreadable, wasResized, pageCount } =
    attachment;
  const isText = markdownPath && !markdownPath.endsWith('.md');
  const lines: [string, string | false | 0 | undefined][] = [
    ['Session ref', ref],
    ['Stored at', storedPath],
    ['Copy of', originalPath],
    ['Note', modifiedAt && `the copy is of the version dated ${timeOfChange(modifiedAt)}`],
    [isText ? 'UTF-8 version' : 'Markdown version', markdownPath],
    ['Note', isText && 'its encoding is a guess: where letters look wrong, convert the file yourself'],
    ['Note', unreadable && `the file ${UNREADABLE_REASONS[unreadable]}`],
    ['Note', wasResized && "this is a reduced version of the user's picture"],
    [
      'Note',
      pageCount !== undefined &&
        `this is page 1 of ${pageCount}, and only the user's own file has the others`,
    ],
  ];
  return lines.flatMap(([label, value]) => (value ? [[label, value]] : []));
}

/** The lines that tell the model where an attachment lies; null for one that is in no file. */
export function formatAttachmentContext(attachment: AttachmentContextDescriptor): string | null {
  if (!hasAttachmentFileRoute(attachment)) return null;
  const lines: [string, string][] = [
    ['Attached file', attachment.name],
    ...describeAttachmentPlace(attachment),
  ];
  return lines.map(([label, value]) => `[${label}: ${onOneLine(value)}]`).join('\n');
}

const FILES_ONLY_START = '[Attached files: ';
const FILES_ONLY_END = ' — use the session refs or paths in the context message above]';

/** What the model gets for the words of a message that is nothing but files. */
export function formatFilesOnlyText(names: readonly string[]): string {
  return `${FILES_ONLY_START}${names.map(onOneLine).join(', ')}${FILES_ONLY_END}`;
}

export function isFilesOnlyText(text: string): boolean {
  return text.startsWith(FILES_ONLY_START) && text.endsWith(FILES_ONLY_END);
}

export function stripLeadingAttachmentContext(text: string): string {
  let rest = text;
  while (SDK_ATTACHMENT_CONTEXT_BLOCK_STRIP_PATTERN.test(rest)) {
    rest = rest.replace(SDK_ATTACHMENT_CONTEXT_BLOCK_STRIP_PATTERN, '').trimStart();
  }
  return rest;
}
