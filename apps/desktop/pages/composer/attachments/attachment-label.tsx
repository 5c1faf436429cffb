import { useFolderLabel } from '../../platform/use-folder-label';
import { type AttachmentKind, attachmentKindLabel } from './attachment-kind';

/**
 * What stands beside the picture of an attached file. The path is the user's own, where that is known. Name and folders are
 * shown whole: they can differ anywhere, and the user may have to take out the wrong one.
 */
export function AttachmentLabel({
  attachment,
  path,
  note,
}: {
  attachment: AttachmentKind;
  path: string;
  note?: string;
}) {
  const details = [attachmentKindLabel(attachment), note, useFolderLabel(path)].filter(Boolean).join(' · ');
  return (
    <span className="max-w-56">
      <span className="wrap-anywhere block font-medium text-xs">{attachment.name}</span>
      <span className="wrap-anywhere block text-2xs text-muted-foreground leading-tight">{details}</span>
    </span>
  );
}
