/*
 * Lays transparent text over a drawn page by giving pdf.js the page's text in reading order. Each
 * layer appends its work to a shared promise chain, so one page is laid out at a time.
 */
import type { PDFPageProxy } from 'pdfjs-dist';
import { useEffect, useRef } from 'react';
import { inReadingOrder } from './reading-order';
import './pdf-text-layer.css';

/** The pages of a document take turns, or the text of a long one would hold the window up. */
export interface TextTurns {
  /**
   * The tail of the queue. It must never reject, or the pages behind it would be skipped.
   */
  last: Promise<void>;
}

interface PdfTextLayerProps {
  page: PDFPageProxy;
  turns: TextTurns;
  scale: number;
}

/** Invisible, selectable text over a page drawn at `scale`. */
export function PdfTextLayer({ page, turns, scale }: PdfTextLayerProps) {
  const layerRef = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const container = layerRef.current;
    if (!container) return;
    let wanted = true;
    // Marks the layer as unfinished until its turn has ended, whether that succeeded or failed.
    container.dataset.loading = '';
    async function layOut(container: HTMLElement) {
      if (!wanted) return;
      const { TextLayer } = await import('pdfjs-dist/legacy/build/pdf.mjs');
      const textContentSource = inReadingOrder(await page.getTextContent());
      if (!wanted) return;
      await new TextLayer({
        container,
        textContentSource,
        viewport: page.getViewport({ scale: 1 }),
      }).render();
    }
    // The catch comes before the later steps, so a failed page still passes the turn on. Waiting
    // for an animation frame lets the window paint between two pages.
    turns.last = turns.last
      .then(() => layOut(container))
      .catch((error) => wanted && console.warn('Failed to lay out the text of a PDF page:', error))
      .then(() => wanted && delete container.dataset.loading)
      .then(() => new Promise(requestAnimationFrame))
      .then(() => undefined);
    // A turn that is still waiting then ends without reading the page. The text nodes were added
    // outside React, so they are removed by hand.
    return () => {
      wanted = false;
      container.replaceChildren();
    };
  }, [page, turns]);

  // Layout is done once at scale 1, and a resize changes only this CSS variable.
  return (
    <div
      ref={layerRef}
      className="pdf-text-layer"
      style={{ '--total-scale-factor': scale, rotate: `${page.rotate}deg` }}
    />
  );
}
