/*
 * Takes the place of a preview for a file that is too large: it gives the size and a button that
 * opens the file in the default app. It is handed only the path and the size, never the content.
 */
import { FileText } from 'lucide-react';
import { usePlatformActionsContext } from '../platform/platform-actions';
import { fileNameOf } from '../rich-content/code/content-language';
import { PreviewOverlay } from '../rich-content/preview/preview-overlay';
import { Button } from '../ui/button';
import { formatByteSize } from './format-byte-size';
import type { ViewerProps } from './viewer-props';

/**
 * With no content to load or parse here, there is no error to show.
 */
interface LargeFileViewerProps extends Omit<ViewerProps, 'error'> {
  filePath: string;
  sizeBytes: number;
}

/** For a text that would keep the window busy for seconds. */
export function LargeFileViewer({ filePath, sizeBytes, ...overlay }: LargeFileViewerProps) {
  // The action may be absent, in which case the button does nothing.
  const { onOpenFileExternal } = usePlatformActionsContext();
  return (
    <PreviewOverlay
      {...overlay}
      typeBadge={{ icon: FileText, label: 'File', variant: 'gray' }}
      filePath={filePath}
      title={fileNameOf(filePath)}
    >
      <div className="mx-auto max-w-md p-6 text-center text-muted-foreground">
        <h2 className="mb-1 font-medium text-base text-foreground">Too large to preview inline</h2>
        <p>This file is {formatByteSize(sizeBytes)}. Your default app can show all of it.</p>
        <Button className="mt-4" onClick={() => onOpenFileExternal?.(filePath)}>
          Open
        </Button>
      </div>
    </PreviewOverlay>
  );
}
