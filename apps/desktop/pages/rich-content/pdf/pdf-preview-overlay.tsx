/*
 * Shows one PDF at a time in a preview frame, with a pager when it is given several items. The
 * chosen path goes through a file loader to bytes, and from those to opened pages, which the page
 * list draws. Failures of reading, opening and drawing all end up in the one error of the frame.
 */
import { FileText } from 'lucide-react';
import { useState } from 'react';
import type { PreviewItem } from '../file-preview/preview-block-spec';
import { PreviewItemPager } from '../file-preview/preview-item-pager';
import { type FileReader, useLoadedFile } from '../file-preview/use-loaded-file';
import { BlockStatus } from '../frame/block-frame';
import { CopyButton } from '../frame/copy-button';
import { PreviewOverlay } from '../preview/preview-overlay';
import { PdfPageList } from './pdf-page-list';
import { usePdfPages } from './use-pdf-pages';

interface PdfPreviewOverlayProps {
  isOpen: boolean;
  onClose: () => void;
  filePath: string;
  items?: PreviewItem[];
  initialIndex?: number;
  loadPdfData: FileReader<Uint8Array>;
}

function OpenPdfPreview({
  onClose,
  filePath,
  items = [],
  initialIndex = 0,
  loadPdfData,
}: PdfPreviewOverlayProps) {
  // Holds the user's place after the first render. A later change of `initialIndex` has no effect
  // while this stays mounted.
  const [index, setIndex] = useState(initialIndex);
  // Remembers which file failed to draw, so that the message vanishes when the pager moves to
  // another one.
  const [drawFailure, setDrawFailure] = useState<{ src: string; message: string }>();
  // Falls back to `filePath` when there are no items or the index lies outside them.
  const src = items[index]?.src ?? filePath;
  const file = useLoadedFile(src, loadPdfData, 'Failed to load PDF');
  const { opened, error: openError } = usePdfPages(file.data);
  // A failure to open wins over one to draw. After a draw failure `opened` is still set, so the
  // pages stay under the error banner.
  const libraryError = openError ?? (drawFailure?.src === src ? drawFailure.message : undefined);
  // The error of the file comes first and is shown as it stands. Only the library's messages get
  // the prefix here.
  const error = file.error ?? (libraryError && `Failed to load PDF: ${libraryError}`);

  return (
    <PreviewOverlay
      isOpen
      onClose={onClose}
      typeBadge={{ icon: FileText, label: 'PDF', variant: 'orange' }}
      filePath={src}
      error={error ? { label: 'Load Failed', message: error } : undefined}
      headerActions={
        <>
          <PreviewItemPager items={items} activeIndex={index} onSelect={setIndex} size="md" />
          <CopyButton content={src} title="Copy path" />
        </>
      }
    >
      {file.status === 'loading' && <BlockStatus>Loading PDF…</BlockStatus>}
      {file.data && !opened && !error && <BlockStatus>Rendering…</BlockStatus>}
      {file.data && opened && (
        <PdfPageList {...opened} onError={(message) => setDrawFailure({ src, message })} />
      )}
    </PreviewOverlay>
  );
}

/** Exists only while it is open, so every opening starts at `initialIndex`. */
export function PdfPreviewOverlay(props: PdfPreviewOverlayProps) {
  return props.isOpen ? <OpenPdfPreview {...props} /> : null;
}
