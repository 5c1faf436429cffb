/*
 * Chooses the viewer for a previewed file from its type, its size and its ending. Text arrives
 * already read in the preview state, while images, PDFs and videos get a loader and fetch their
 * own data. The checks run in a fixed order: files too large to draw, then documents short enough
 * to lay out, then the switch over the type.
 */
import { tryParseExactJson } from '@ostral/core/json/exact-json';
import { stripBom } from '@ostral/core/json/safe-json-parse';
import { useMemo } from 'react';
import { ipcClient } from '../../bridge-client/ipc-client';
import { fileNameOf } from '../../rich-content/code/content-language';
import { ImagePreviewOverlay } from '../../rich-content/image/image-preview-overlay';
import { PdfPreviewOverlay } from '../../rich-content/pdf/pdf-preview-overlay';
import { CodeFileViewer } from '../../viewers/code-file-viewer';
import { CsvTableViewer } from '../../viewers/csv-table-viewer';
import { JsonDataViewer } from '../../viewers/json-data-viewer';
import { LargeFileViewer } from '../../viewers/large-file-viewer';
import { MarkdownDocumentViewer } from '../../viewers/markdown-document-viewer';
import { VideoFileViewer } from '../../viewers/video-file-viewer';
import type { ViewerProps } from '../../viewers/viewer-props';
import type { PreviewState } from './file-preview';
import { platformActions } from './platform-actions';

/** A longer one would take seconds to lay out. */
const MAX_DOCUMENT_CHARS = 300_000;

/**
 * A failure is not caught here, so the rejection reaches the video viewer that asked for the size.
 */
async function getFileSize(path: string): Promise<number> {
  return (await ipcClient.readFileStats(path)).size;
}

/** A file that does not parse is shown as the text it is. */
function JsonPreview({ content, ...viewer }: ViewerProps & { filePath: string; content: string }) {
  // JSON allows no byte order mark, so one at the start would make a valid file fail to parse.
  // Only undefined counts as failure: a parsed null still goes to the data viewer.
  const data = useMemo(() => tryParseExactJson(stripBom(content)), [content]);
  if (data === undefined) return <CodeFileViewer {...viewer} content={content} language="json" />;
  return (
    <JsonDataViewer {...viewer} data={data} title={fileNameOf(viewer.filePath)} errorLabel="Read Failed" />
  );
}

/** The full-window viewer for the type of the previewed file. */
export function FilePreviewOverlay({ state, onClose }: { state: PreviewState; onClose: () => void }) {
  // The text viewers need a string, hence the fallback for a state without content.
  const { type, filePath, content = '', error } = state;
  const frame = { isOpen: true, onClose, filePath };
  const text = { ...frame, content, error };
  // Such a state carries no content, so without this early return a text viewer would show the
  // file as empty.
  if (state.tooLargeBytes) return <LargeFileViewer {...frame} sizeBytes={state.tooLargeBytes} />;
  // In a letter that is plain text, each line is a paragraph.
  const isDocument = type === 'markdown' || /\.txt$/i.test(filePath);
  // Markdown of 300,000 characters is still laid out as a document. One character more and it
  // falls through to the default case, which shows it as source.
  if (isDocument && content.length <= MAX_DOCUMENT_CHARS)
    return <MarkdownDocumentViewer {...text} errorLabel="Read Failed" />;
  switch (type) {
    case 'image':
      return <ImagePreviewOverlay {...frame} loadDataUrl={platformActions.onReadFileDataUrl} />;
    case 'pdf':
      return <PdfPreviewOverlay {...frame} loadPdfData={platformActions.onReadFileBinary} />;
    case 'video':
      return (
        <VideoFileViewer
          {...frame}
          loadDataUrl={platformActions.onReadFileDataUrl}
          getFileSize={getFileSize}
        />
      );
    case 'json':
      return <JsonPreview {...text} />;
    case 'csv':
      return <CsvTableViewer {...text} />;
    default:
      // The other types double as language names, as when overlong Markdown passes "markdown". The
      // type "code" names no language, so none is passed.
      return <CodeFileViewer {...text} language={type === 'code' ? undefined : type} />;
  }
}
