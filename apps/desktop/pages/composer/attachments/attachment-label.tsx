import { useFolderLabel } from '../../platform/use-folder-label';
import { type AttachmentKind, attachmentKindLabel } from './attachment-kind';

/** What stands beside the picture of an attached file. The path is the user's own, where that is known. */
export function AttachmentLabel({ attachment, path }: { attachment: AttachmentKind; path: string }) {
  const details = [attachmentKindLabel(attachment), useFolderLabel(path)].filter(Boolean).join(' · ');
  return (
    <span className="max-w-40">
      <span className="wrap-anywhere line-clamp-2 font-medium text-xs">{attachment.name}</span>
      <span className="wrap-anywhere line-clamp-2 text-2xs text-muted-foreground leading-tight">
        {details}
      </span>
    </span>
  );
}
