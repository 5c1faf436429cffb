/*
 * Shows one image file in a preview overlay, loading it as a data URL while the overlay is open.
 * The load result decides what appears: its status picks the waiting text or the picture, and its
 * error goes to the overlay itself. The header buttons work from the path alone, so they do not
 * depend on the load.
 */
import { ImageIcon } from 'lucide-react';
import { DownloadButton } from '../file-preview/download-button';
import { FileContextMenu } from '../file-preview/file-context-menu';
import { type FileReader, useLoadedFile } from '../file-preview/use-loaded-file';
import { BlockStatus } from '../frame/block-frame';
import { CopyButton } from '../frame/copy-button';
import { PreviewOverlay } from '../preview/preview-overlay';
import { usePreviewAreaHeight } from '../preview/use-preview-area-height';

interface ImagePreviewOverlayProps {
  isOpen: boolean;
  onClose: () => void;
  filePath: string;
  /**
   * What it yields becomes the picture's address unchanged, so it has to be a URL that an img
   * element accepts.
   */
  loadDataUrl: FileReader<string>;
}

export function ImagePreviewOverlay({ isOpen, onClose, filePath, loadDataUrl }: ImagePreviewOverlayProps) {
  // While the overlay is closed the hook gets no path, so the file is first asked for on opening.
  const image = useLoadedFile(isOpen ? filePath : undefined, loadDataUrl, 'Failed to load image');
  const maxHeight = usePreviewAreaHeight();
  return (
    <PreviewOverlay
      isOpen={isOpen}
      onClose={onClose}
      typeBadge={{ icon: ImageIcon, label: 'Image', variant: 'purple' }}
      filePath={filePath}
      error={image.error ? { label: 'Load Failed', message: image.error } : undefined}
      headerActions={
        <>
          <DownloadButton filePath={filePath} title="Download image" />
          <CopyButton content={filePath} title="Copy path" />
        </>
      }
    >
      <div className="flex justify-center px-6">
        {image.status === 'loading' && <BlockStatus>Loading image…</BlockStatus>}
        {image.status === 'success' && (
          <FileContextMenu filePath={filePath}>
            <img
              src={image.data}
              alt={filePath.split(/[/\\]/).at(-1) || 'Image preview'}
              draggable={false}
              className="min-w-0 rounded-md object-contain"
              style={{ maxHeight }}
            />
          </FileContextMenu>
        )}
      </div>
    </PreviewOverlay>
  );
}
