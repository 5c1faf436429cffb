import type { PDFPageProxy } from 'pdfjs-dist';
import { useEffect, useRef } from 'react';
import './pdf-text-layer.css';

/** Invisible, selectable text over a page drawn at `scale`. */
export function PdfTextLayer({ page, scale }: { page: PDFPageProxy; scale: number }) {
  const layerRef = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const container = layerRef.current;
    if (!container) return;
    let wanted = true;
    Promise.all([import('pdfjs-dist/legacy/build/pdf.mjs'), page.getTextContent()])
      .then(([{ TextLayer }, textContentSource]) => {
        if (wanted)
          return new TextLayer({
            container,
            textContentSource,
            viewport: page.getViewport({ scale: 1 }),
          }).render();
      })
      .catch((error) => wanted && console.warn('Failed to lay out the text of a PDF page:', error));
    return () => {
      wanted = false;
      container.replaceChildren();
    };
  }, [page]);

  return (
    <div
      ref={layerRef}
      className="pdf-text-layer"
      style={{ '--total-scale-factor': scale, rotate: `${page.rotate}deg` }}
    />
  );
}
