import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { Globe } from 'lucide-react';
import { useState } from 'react';
import { cn } from '../ui/cn';
import { fileExtension, isLink } from './file-record';
import { fileTypeBadgeClass } from './file-type-badge-class';
import { useFileThumbnail } from './use-file-thumbnail';

/** The site's own icon, so that no third party learns which links the user has. */
function faviconUrl(link: string | undefined): string | undefined {
  const url = URL.parse(link ?? '');
  return url?.protocol === 'https:' ? `${url.origin}/favicon.ico` : undefined;
}

function LinkFaviconTile({ url, size }: { url: string | undefined; size: number }) {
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
  const thumbnail = useFileThumbnail(file.attachmentType === 'image' ? file : undefined);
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
  if (thumbnail) return <img src={thumbnail} alt="" draggable={false} className={cn(tile, 'object-cover')} />;
  return (
    <span aria-hidden className={cn(tile, 'font-bold uppercase', fileTypeBadgeClass(file))}>
      {fileExtension(file).slice(0, 5) || (file.attachmentType === 'pdf' ? 'pdf' : 'file')}
    </span>
  );
}
