import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import type { ReactNode } from 'react';
import { LazyRender } from '../rich-content/lazy-render';
import { cn } from '../ui/cn';
import { useFileThumbnail } from './use-file-thumbnail';

interface PictureThumbnailProps {
  file: WorkspaceFileItem;
  boxClassName: string;
  className: string;
  /** Shown until there is a picture, and when there is none. */
  fallback: ReactNode;
}

function LoadedThumbnail({ file, className, fallback }: PictureThumbnailProps) {
  const thumbnail = useFileThumbnail(file);
  if (!thumbnail) return fallback;
  return <img src={thumbnail} alt="" draggable={false} className={cn('object-cover', className)} />;
}

/** Read once it comes near the view: a workspace can hold thousands of pictures. */
export function PictureThumbnail(props: PictureThumbnailProps) {
  return (
    <LazyRender className={props.boxClassName} placeholder={props.fallback}>
      <LoadedThumbnail {...props} />
    </LazyRender>
  );
}
