import { type PdfAnnotation, pdfNoteOf } from '@ostral/core/files/pdf-note';
import type { PDFPageProxy } from 'pdfjs-dist';
import { type PointerEvent, useEffect, useState } from 'react';
import { placeOnPage } from './pdf-links';

interface PageAnnotation extends PdfAnnotation {
  id: string;
  rect: Parameters<typeof placeOnPage>[1];
}

/** For the sheet that has them: names the note under the pointer. The marks let that through to the words, to select them. */
export function nameNote({ currentTarget: sheet, clientX, clientY }: PointerEvent<HTMLElement>): void {
  const note = [...sheet.querySelectorAll('[role=note]')].find((mark) => {
    const { left, right, top, bottom } = mark.getBoundingClientRect();
    return left <= clientX && clientX <= right && top <= clientY && clientY <= bottom;
  });
  sheet.title = note?.ariaLabel ?? '';
}

/** Marks what people have noted on a page, which is drawn without their words. */
export function PdfNotes({ page }: { page: PDFPageProxy }) {
  const [annotations, setAnnotations] = useState<PageAnnotation[]>([]);

  useEffect(() => {
    page
      .getAnnotations()
      .then(setAnnotations, (error) => console.warn('Failed to read the notes of a PDF page:', error));
  }, [page]);

  return annotations.map((annotation) => {
    const { id, rect } = annotation;
    const note = pdfNoteOf(annotation);
    const place = placeOnPage(page, rect);
    return (
      note && (
        <span
          key={id}
          role="note"
          aria-label={note}
          className="pointer-events-none absolute bg-info/30"
          style={place}
        />
      )
    );
  });
}
