/*
 * Draws an attachment of a user's message as a button that opens it. An icon of its type lies
 * beneath a lazily loaded thumbnail, and shows until the thumbnail covers it or for good if that
 * fails. Images show only the picture, with a note if the file has changed since, while other
 * types also get a label.
 */
import { thumbnailUrl } from '@ostral/contract/thumbnail-url';
import type { AttachmentPresentation } from '@ostral/core/transcript/user-presentation';
import { useState } from 'react';
import { AttachmentTypeIcon, isImageAttachment } from '../../composer/attachments/attachment-kind';
import { AttachmentLabel } from '../../composer/attachments/attachment-label';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { useLaterChange } from '../../rich-content/written-at';
import { cn } from '../../ui/cn';

export function AttachmentTile({
  attachment,
  onOpen,
}: {
  attachment: AttachmentPresentation;
  onOpen: () => void;
}) {
  // Without an original path, the name stands in for it in the tooltip and the label.
  const { name, storedPath, originalPath = name } = attachment;
  const isImage = isImageAttachment(attachment);
  const changed = useLaterChange(attachment.originalPath, usePlatformActionsContext());
  const note = changed && `Changed ${changed}`;
  // Assumed until the image fails to load, which takes the `img` away and leaves the icon. Nothing
  // sets it back while the tile is mounted.
  const [hasThumbnail, setHasThumbnail] = useState(true);
  return (
    <button
      type="button"
      title={`Open ${originalPath}`}
      className={cn(
        'focus-ring flex min-h-16 items-center gap-2.5 overflow-hidden rounded-lg bg-foreground/5 text-left transition-colors hover:bg-foreground/8',
        isImage ? 'shadow-minimal' : 'py-1 pr-3 pl-2',
      )}
      onClick={onOpen}
    >
      <span
        className={cn(
          'relative flex shrink-0 items-center justify-center overflow-hidden',
          isImage ? 'size-16' : 'h-12 w-9 rounded-md bg-card shadow-minimal',
        )}
      >
        <AttachmentTypeIcon attachment={attachment} className="size-4 text-muted-foreground" />
        {hasThumbnail && (
          <img
            src={thumbnailUrl(storedPath)}
            alt={isImage ? name : ''}
            loading="lazy"
            className={cn('absolute inset-0 size-full object-cover', !isImage && 'object-top')}
            onError={() => setHasThumbnail(false)}
          />
        )}
      </span>
      {!isImage && <AttachmentLabel attachment={attachment} path={originalPath} note={note} />}
      {isImage && note && <span className="max-w-24 pr-3 text-2xs text-muted-foreground">{note}</span>}
    </button>
  );
}
