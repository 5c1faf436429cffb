export interface AttachmentContextDescriptor {
  name: string;
  ref?: string;
  storedPath?: string;
  markdownPath?: string;
}

// "Session file" is found in older transcripts only.
const ATTACHMENT_CONTEXT_DETAIL_LABELS = ['Session ref', 'Session file', 'Stored at', 'Markdown version'];

/** One attachment context block at the very start of a text. */
const SDK_ATTACHMENT_CONTEXT_BLOCK_STRIP_PATTERN = new RegExp(
  String.raw`^\[Attached file:[^\n\]]+\](?:\n+\[(?:${ATTACHMENT_CONTEXT_DETAIL_LABELS.join('|')}):[^\n\]]+\])+(?:\n{2,}|$)`,
);

export function hasAttachmentFileRoute(
  attachment: Pick<AttachmentContextDescriptor, 'ref' | 'storedPath'>,
): boolean {
  return Boolean(attachment.ref || attachment.storedPath);
}

/** The lines that tell the model where an attachment lies; null for one that is in no file. */
export function formatAttachmentContext(attachment: AttachmentContextDescriptor): string | null {
  if (!hasAttachmentFileRoute(attachment)) return null;
  const lines = [`[Attached file: ${attachment.name}]`];
  if (attachment.ref) lines.push(`[Session ref: ${attachment.ref}]`);
  if (attachment.storedPath) lines.push(`[Stored at: ${attachment.storedPath}]`);
  if (attachment.markdownPath) lines.push(`[Markdown version: ${attachment.markdownPath}]`);
  return lines.join('\n');
}

export function stripLeadingAttachmentContext(text: string): string {
  let rest = text;
  while (SDK_ATTACHMENT_CONTEXT_BLOCK_STRIP_PATTERN.test(rest)) {
    rest = rest.replace(SDK_ATTACHMENT_CONTEXT_BLOCK_STRIP_PATTERN, '').trimStart();
  }
  return rest;
}
