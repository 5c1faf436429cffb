/*
 * Turns the bytes of a PDF into a document and its page objects, or an error message, and closes
 * the document when the bytes change or the component goes.
 */
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { useEffect, useState } from 'react';

export interface OpenedPdf {
  pdf: PDFDocumentProxy;
  pages: PDFPageProxy[];
}

/** Opens a document and up to `pageLimit` of its pages. The library itself loads with the first document. */
export function usePdfPages(bytes: Uint8Array | undefined, pageLimit = Number.POSITIVE_INFINITY) {
  const [result, setResult] = useState<{ opened?: OpenedPdf; error?: string }>({});

  // Depends on the identity of `bytes`, so an equal but new array opens the document again.
  useEffect(() => {
    if (!bytes) return;
    let wanted = true;
    let close: (() => Promise<void>) | undefined;

    const open = async (): Promise<OpenedPdf | undefined> => {
      const { openPdf } = await import('./open-pdf');
      if (!wanted) return undefined;
      const task = openPdf(bytes);
      // Set before the wait, so that a document still being opened can be closed too.
      close = () => task.destroy();
      const pdf = await task.promise;
      const length = Math.min(pdf.numPages, pageLimit);
      // Page numbers start at 1. One page that fails to load fails the whole opening.
      return { pdf, pages: await Promise.all(Array.from({ length }, (_, index) => pdf.getPage(index + 1))) };
    };
    open().then(
      (opened) => wanted && setResult({ opened }),
      (error) => wanted && setResult({ error: toErrorMessage(error) }),
    );
    // The result is cleared along with the document, so that no one draws pages of a closed one.
    // Rejections caused by closing are ignored through `wanted`.
    return () => {
      wanted = false;
      setResult({});
      void close?.();
    };
  }, [bytes, pageLimit]);

  return result;
}
