/*
 * Draws the small square that stands for a file: the favicon of a link's own origin, a picture's
 * thumbnail, or a coloured badge with the file's extension. The badge is built before the image
 * case is decided, because it also stands in for a picture that has no thumbnail yet.
 */
import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { Globe } from 'lucide-react';
import { useState } from 'react';
import { cn } from '../ui/cn';
import { fileExtension, isLink } from './file-record';
import { fileTypeBadgeClass } from './file-type-badge-class';
import { PictureThumbnail } from './picture-thumbnail';

/** The site's own icon, so that no third party learns which links the user has. */
function faviconUrl(link: string | undefined): string | undefined {
  // URL.parse gives null for text that is no absolute URL, where the constructor would throw while
  // rendering.
  const url = URL.parse(link ?? '');
  // Path and query are dropped, as the icon is looked for at the root of the origin. A plain http
  // link gives undefined, and so the globe.
  return url?.protocol === 'https:' ? `${url.origin}/favicon.ico` : undefined;
}

function LinkFaviconTile({ url, size }: { url: string | undefined; size: number }) {
  // One failed load puts the globe in place of the broken picture for as long as this tile stays
  // mounted.
  const [failed, setFailed] = useState(false);
  if (!url || failed) return <Globe size={size} />;
  return (
    <img
      src={url}
      alt=""
      width={size}
      height={size}
      referrerPolicy="no-referrer"
      draggable={false}
      onError={() => setFailed(true)}
    />
  );
}

/** A link's favicon, an image's thumbnail, or else the file's type in its colour. */
export function FileTile({ file, large }: { file: WorkspaceFileItem; large: boolean }) {
  const tile = cn(
    'flex shrink-0 items-center justify-center rounded-lg',
    large ? 'size-14 text-xs' : 'size-10 text-[10px]',
  );
  if (isLink(file)) {
    return (
      <span className={cn(tile, 'bg-muted text-muted-foreground')}>
        <LinkFaviconTile url={faviconUrl(file.url)} size={large ? 24 : 18} />
      </span>
    );
  }
  // Five characters are what the square has room for: "markdown" is cut to "markd". A file without
  // an extension reads "pdf" or "file".
  const badge = (
    <span aria-hidden className={cn(tile, 'font-bold uppercase', fileTypeBadgeClass(file))}>
      {fileExtension(file).slice(0, 5) || (file.attachmentType === 'pdf' ? 'pdf' : 'file')}
    </span>
  );
  if (file.attachmentType !== 'image') return badge;
  return (
    <PictureThumbnail
      file={file}
      boxClassName="shrink-0"
      className={cn(tile, 'shadow-minimal')}
      fallback={badge}
    />
  );
}
