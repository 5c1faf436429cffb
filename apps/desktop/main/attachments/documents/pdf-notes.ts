/*
 * Collects the annotations of a PDF, page by page, as markdown list lines under one fixed
 * sentence. An annotation for which pdfNoteOf gives nothing adds no line.
 */
import { pdfNoteOf } from '@ostral/core/files/pdf-note';
import { withPdf } from './open-pdf';

/** What people have noted on the pages, or nothing. */
export function listPdfNotes(bytes: Uint8Array): Promise<string> {
  return withPdf(bytes, async (pdf) => {
    const notes: string[] = [];
    for (let number = 1; number <= pdf.numPages; number++) {
      const page = await pdf.getPage(number);
      for (const annotation of await page.getAnnotations()) {
        const note = pdfNoteOf(annotation);
        const { subtype, overlaidText } = annotation;
        // A mark laid over text quotes it, as in "Highlight of "net price""; others show just
        // their subtype.
        const place = overlaidText ? `${subtype} of "${overlaidText}"` : subtype;
        if (note) notes.push(`- Page ${number}, ${place}: ${note}`);
      }
      page.cleanup();
    }
    return notes.length > 0
      ? ['Only the notes on the pages are here. Read the PDF itself, too.', '', ...notes].join('\n')
      : '';
  });
}
