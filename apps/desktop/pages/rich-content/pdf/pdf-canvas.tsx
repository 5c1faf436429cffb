/*
 * Draws one PDF page onto a canvas, and starts again when the page or the width changes. The
 * outcome goes to the callbacks unless the drawing has been abandoned by then.
 */
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { PDFPageProxy } from 'pdfjs-dist';
import { useEffect, useRef } from 'react';
import { useLatest } from '../../ui/use-latest';

interface PdfCanvasProps {
  page: PDFPageProxy;
  /** The width, in CSS pixels, that the drawing is sharp for. The canvas itself fills its parent's width. */
  width: number;
  onDrawn?: () => void;
  onError: (message: string) => void;
}

export function PdfCanvas({ page, width, onDrawn, onError }: PdfCanvasProps) {
  const canvasRef = useRef<HTMLCanvasElement>(null);
  const callbacks = useLatest({ onDrawn, onError });

  useEffect(() => {
    const canvas = canvasRef.current;
    if (!canvas) return;
    let wanted = true;
    // For a width of 500, a pixel ratio of 2 and a page 600 units wide, the scale is 1000 / 600
    // and the canvas gets 1000 pixels across.
    const viewport = page.getViewport({
      scale: (width * window.devicePixelRatio) / page.getViewport({ scale: 1 }).width,
    });
    canvas.width = viewport.width;
    canvas.height = viewport.height;
    const task = page.render({ canvas, viewport });
    task.promise.then(
      () => wanted && callbacks.current.onDrawn?.(),
      (error) => wanted && callbacks.current.onError(toErrorMessage(error)),
    );
    return () => {
      // Cancelling rejects the task's promise, so the flag falls first and that rejection is not
      // reported as an error.
      wanted = false;
      task.cancel();
    };
  }, [page, width, callbacks]);

  return <canvas ref={canvasRef} className="block w-full" />;
}
