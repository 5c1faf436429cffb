/*
 * Shows the attached files in a row above the composer's input, with a spinner for each file still
 * being read. A picture becomes a square tile and any other file a chip with name, kind and
 * folder. Both prefer the small thumbnail and end with an icon when there is nothing to draw. The
 * strip keeps no list of its own: removing reports the index to the owner, who passes in the new
 * list.
 */
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { X } from 'lucide-react';
import { memo, useState } from 'react';
import { Spinner } from '../../ui/spinner';
import { AttachmentTypeIcon, isImageAttachment } from './attachment-kind';
import { AttachmentLabel } from './attachment-label';

const TILE =
  'flex size-16 shrink-0 items-center justify-center overflow-hidden rounded-lg bg-foreground/4 text-muted-foreground';

function thumbnailOf({ thumbnailBase64 }: FileAttachment): string | undefined {
  // Labelled as PNG whatever the file's own format, because the thumbnail is a picture made from
  // it. A missing one passes through as undefined.
  return thumbnailBase64 && `data:image/png;base64,${thumbnailBase64}`;
}

function ImageTile({ attachment }: { attachment: FileAttachment }) {
  // The page cannot draw every format, HEIC for one.
  const [isUndrawable, setUndrawable] = useState(false);
  const { base64, mimeType, name, path } = attachment;
  // Drawn whole, the photos of a month's receipts would stop the window for many seconds.
  const src =
    thumbnailOf(attachment) ??
    (base64 && !isUndrawable
      ? `data:${mimeType.startsWith('image/') ? mimeType : 'image/png'};base64,${base64}`
      : undefined);
  // The order is thumbnail, whole content, icon. A load error sets isUndrawable, which rules out
  // the whole content and so leads to the icon. An attachment can count as a picture by its type
  // alone; its address then says image/png, since a MIME type that is no image's would not do.
  return (
    <div title={path} className={`${TILE} shadow-minimal`}>
      {src ? (
        <img
          src={src}
          alt={name}
          data-testid="attachment-image"
          className="size-full object-cover"
          onError={() => setUndrawable(true)}
        />
      ) : (
        <AttachmentTypeIcon attachment={attachment} className="size-5" />
      )}
    </div>
  );
}

function FileChip({ attachment }: { attachment: FileAttachment }) {
  // No whole content is tried here, unlike for pictures: without a thumbnail the chip shows the
  // icon. The thumbnail's alt is empty because the name stands beside it.
  const thumbnail = thumbnailOf(attachment);
  return (
    <div
      title={attachment.path}
      className="flex h-full min-h-16 items-center gap-2.5 rounded-lg bg-foreground/4 py-1 pr-3 pl-2"
    >
      <div className="flex h-12 w-9 shrink-0 items-center justify-center overflow-hidden rounded-md bg-background shadow-minimal">
        {thumbnail ? (
          <img src={thumbnail} alt="" className="size-full object-cover object-top" />
        ) : (
          <AttachmentTypeIcon attachment={attachment} className="size-4 text-muted-foreground" />
        )}
      </div>
      <AttachmentLabel attachment={attachment} path={attachment.path} />
    </div>
  );
}

/** Memoised, since a picture's address is as long as the picture and the composer redraws at every key. */
const AttachmentPreview = memo(function AttachmentPreview({ attachment }: { attachment: FileAttachment }) {
  // The memo compares the attachment by identity, so a changed attachment has to arrive as a new
  // object to be redrawn.
  return isImageAttachment(attachment) ? (
    <ImageTile attachment={attachment} />
  ) : (
    <FileChip attachment={attachment} />
  );
});

interface AttachmentStripProps {
  attachments: readonly FileAttachment[];
  /**
   * Gets the position in attachments, which tells two copies of one file apart where the path
   * could not.
   */
  onRemove: (index: number) => void;
  disabled?: boolean;
  loadingCount: number;
}

export function AttachmentStrip({ attachments, onRemove, disabled, loadingCount }: AttachmentStripProps) {
  // Files still loading are enough to show the strip, before the first attachment is there.
  if (attachments.length + loadingCount === 0) return null;
  // The same file may be attached twice.
  const tiles = attachments.map((attachment, index) => ({
    attachment,
    index,
    key: `${index}:${attachment.path}:${attachment.size}`,
  }));
  // The index in the key keeps copies apart, as in "0:a.pdf:5" and "1:a.pdf:5". Taking out the
  // first changes the keys after it, so those tiles mount anew and lose their state.
  return (
    <div
      data-testid="attachment-preview"
      className="flex gap-2 overflow-x-auto border-foreground/6 border-b p-3"
    >
      {tiles.map(({ attachment, index, key }) => (
        <div key={key} className="group relative shrink-0">
          <AttachmentPreview attachment={attachment} />
          {!disabled && (
            <button
              type="button"
              aria-label={`Remove ${attachment.name}`}
              className="focus-ring absolute -top-1.5 -right-1.5 flex size-4.5 items-center justify-center rounded-full bg-foreground text-background opacity-0 transition-opacity focus-visible:opacity-100 group-hover:opacity-100"
              onClick={() => onRemove(index)}
            >
              <X className="size-3" />
            </button>
          )}
        </div>
      ))}
      {[...Array(loadingCount).keys()].map((position) => (
        <div key={position} className={TILE}>
          <Spinner />
        </div>
      ))}
    </div>
  );
}
