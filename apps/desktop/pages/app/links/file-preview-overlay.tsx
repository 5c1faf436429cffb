import { CodeBlock } from '../../rich-content/code/code-block';
import { ImagePreviewOverlay } from '../../rich-content/image/image-preview-overlay';
import { MarkdownRenderer } from '../../rich-content/markdown/markdown-renderer';
import { PdfPreviewOverlay } from '../../rich-content/pdf/pdf-preview-overlay';
import { PreviewOverlay } from '../../rich-content/preview/preview-overlay';
import type { PreviewState } from './file-preview';
import { languageForPath } from './language-for-path';
import { platformActions } from './platform-actions';

/** The full-window viewer for the type of the previewed file. */
export function FilePreviewOverlay({ state, onClose }: { state: PreviewState; onClose: () => void }) {
  const { type, filePath, content = '', error } = state;
  const frame = { isOpen: true, onClose, filePath };
  if (type === 'image')
    return <ImagePreviewOverlay {...frame} loadDataUrl={platformActions.onReadFileDataUrl} />;
  if (type === 'pdf') return <PdfPreviewOverlay {...frame} loadPdfData={platformActions.onReadFileBinary} />;
  return (
    <PreviewOverlay {...frame} error={error ? { label: 'Read Failed', message: error } : undefined}>
      <div className="mx-auto w-full max-w-4xl p-6 text-base">
        {type === 'markdown' ? (
          <MarkdownRenderer>{content}</MarkdownRenderer>
        ) : (
          <CodeBlock code={content} language={languageForPath(filePath)} />
        )}
      </div>
    </PreviewOverlay>
  );
}
