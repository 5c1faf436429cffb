/*
 * Shows the PDF files named in a code block's JSON: a frame with the first page of the selected
 * file, and an overlay for reading the whole. The selected index gives `src`, under which the
 * loaded bytes are cached, and both views load through the same `load`. Code that does not parse
 * as a spec is shown as a plain code block.
 */
import { FileText } from 'lucide-react';
import { useMemo, useState } from 'react';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { CodeBlock } from '../code/code-block';
import { PreviewBlockFrame } from '../file-preview/preview-block-frame';
import { parsePreviewBlockSpec } from '../file-preview/preview-block-spec';
import { PreviewLoadStatus } from '../file-preview/preview-load-status';
import { usePreviewLoad } from '../file-preview/use-preview-load';
import { BlockStatus, BottomFade } from '../frame/block-frame';
import type { RichBlockProps } from '../rich-block-props';
import { PdfCanvas } from './pdf-canvas';
import { PdfPreviewOverlay } from './pdf-preview-overlay';
import { usePdfPages } from './use-pdf-pages';

const FIRST_PAGE_WIDTH = 500;

/**
 * Opening and drawing can fail separately, and either error replaces the page. An error is tested
 * first because a failed opening also leaves no page.
 */
function FirstPage({ bytes, onDrawn }: { bytes: Uint8Array; onDrawn: () => void }) {
  const { opened, error } = usePdfPages(bytes, 1);
  const [drawError, setDrawError] = useState<string>();
  const page = opened?.pages[0];
  if ((error ?? drawError) !== undefined) return <BlockStatus failed>Failed to render PDF</BlockStatus>;
  if (!page) return <BlockStatus>Rendering…</BlockStatus>;
  return (
    <div className="h-full bg-white">
      <div className="mx-auto max-w-full" style={{ width: FIRST_PAGE_WIDTH }}>
        <PdfCanvas page={page} width={FIRST_PAGE_WIDTH} onDrawn={onDrawn} onError={setDrawError} />
      </div>
      <BottomFade />
    </div>
  );
}

export default function MarkdownPdfBlock({ code, className }: RichBlockProps) {
  const spec = useMemo(() => parsePreviewBlockSpec(code), [code]);
  const [index, setIndex] = useState(0);
  const [expanded, setExpanded] = useState(false);
  const [drawnSrc, setDrawnSrc] = useState<string>();
  // Hooks must run on every render, so an invalid spec gives an empty path here and the early
  // return waits until after them.
  const src = spec?.items[index]?.src ?? '';
  const { onReadFileBinary } = usePlatformActionsContext();
  const { state, load } = usePreviewLoad(src, onReadFileBinary, 'Failed to read PDF file');
  if (!spec) return <CodeBlock code={code} language="json" className={className} />;

  const bytes = state.cache.get(src);
  // Keeping the path that was drawn, not a flag, turns the state back to "rendering" as soon as a
  // different file is selected, with nothing to reset.
  const drawState = drawnSrc === src ? 'rendered' : 'rendering';
  return (
    <PreviewBlockFrame
      data-pdf-preview-state={bytes ? drawState : 'loading'}
      icon={FileText}
      title={spec.title || 'PDF Preview'}
      items={spec.items}
      activeIndex={index}
      onSelect={setIndex}
      onExpand={() => setExpanded(true)}
      className={className}
    >
      <div className="relative h-100 overflow-hidden has-[[role=alert]]:h-auto">
        {bytes && <FirstPage key={src} bytes={bytes} onDrawn={() => setDrawnSrc(src)} />}
        <PreviewLoadStatus state={state} src={src} />
      </div>
      <PdfPreviewOverlay
        isOpen={expanded}
        onClose={() => setExpanded(false)}
        filePath={src}
        items={spec.items}
        initialIndex={index}
        loadPdfData={(path) => load(path) ?? Promise.reject(new Error('Cannot load PDF'))}
      />
    </PreviewBlockFrame>
  );
}
