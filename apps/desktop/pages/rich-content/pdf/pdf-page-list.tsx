/*
 * Lays out the pages of an opened PDF as a centred column of white sheets, stacking on each a
 * canvas, a selectable text layer, note marks and links. The list owns one queue of text turns and
 * hands it to the sheets, so their text layers are laid out one after another. Canvases come and
 * go with the scroll position, while the text layer stays mounted, which keeps text far from the
 * view in the DOM.
 */
import type { PDFPageProxy } from 'pdfjs-dist';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useElementSize } from '../../ui/use-element-size';
import { PdfCanvas } from './pdf-canvas';
import { PdfLinks } from './pdf-links';
import { nameNote, PdfNotes } from './pdf-notes';
import { PdfTextLayer, type TextTurns } from './pdf-text-layer';
import type { OpenedPdf } from './use-pdf-pages';

/**
 * A PDF point is 1/72 inch and a CSS inch has 96 pixels, so a page 612 points wide is naturally
 * 816 pixels wide.
 */
const CSS_PIXELS_PER_POINT = 96 / 72;

interface PdfPageProps {
  page: PDFPageProxy;
  textTurns: TextTurns;
  onError: (message: string) => void;
  children: ReactNode;
}

function PdfPage({ page, textTurns, onError, children }: PdfPageProps) {
  const { width, height } = page.getViewport({ scale: 1 });
  const naturalWidth = width * CSS_PIXELS_PER_POINT;
  // The frame shrinks below its natural width where the column is narrower, and the text must
  // follow. A 612 point page shown 408 pixels wide gets a text scale of 408 / 612, about 0.67.
  // Until a width is measured, the natural one stands in.
  const [sizeRef, shown] = useElementSize();
  const sheetRef = useRef<HTMLDivElement>(null);
  const [isNear, setIsNear] = useState(false);

  // A canvas takes megabytes, so of a long document only the pages near the view have one.
  useEffect(() => {
    if (!sheetRef.current) return;
    // The last entry is the newest state when several arrive at once. The margin counts pages up
    // to two heights of the scrolling area above or below it as near, so a canvas is mounted
    // before its page scrolls into view.
    const observer = new IntersectionObserver(
      (entries) => setIsNear(entries.at(-1)?.isIntersecting ?? false),
      {
        root: sheetRef.current.closest('.overflow-auto'),
        rootMargin: '200% 0px',
      },
    );
    observer.observe(sheetRef.current);
    return () => observer.disconnect();
  }, []);

  return (
    <div ref={sizeRef} className="max-w-full bg-white shadow-medium" style={{ width: naturalWidth }}>
      <div
        ref={sheetRef}
        className="relative overflow-hidden"
        style={{ aspectRatio: width / height }}
        onPointerMove={nameNote}
      >
        {isNear && <PdfCanvas page={page} width={naturalWidth} onError={onError} />}
        <PdfTextLayer page={page} turns={textTurns} scale={(shown.width ?? naturalWidth) / width} />
        {children}
      </div>
    </div>
  );
}

/** Every page of a document, with selectable text and links. */
export function PdfPageList({ pdf, pages, onError }: OpenedPdf & Pick<PdfPageProps, 'onError'>) {
  // Links go to a page by its zero-based index among this element's children, so it must hold
  // exactly one element per page, in page order.
  const listRef = useRef<HTMLDivElement>(null);
  // Kept in state so that the object stays the same between renders. A new one would restart the
  // effect of each text layer.
  const [textTurns] = useState<TextTurns>(() => ({ last: Promise.resolve() }));
  return (
    <div ref={listRef} className="flex flex-col items-center gap-4 px-6">
      {pages.map((page) => (
        <PdfPage key={page.pageNumber} page={page} textTurns={textTurns} onError={onError}>
          <PdfNotes page={page} />
          <PdfLinks
            pdf={pdf}
            page={page}
            onGoToPage={(index) => listRef.current?.children[index]?.scrollIntoView()}
          />
        </PdfPage>
      ))}
    </div>
  );
}
