import type { PdfPages } from '@ostral/shared/agent/hooks/pdf-pages';
import { withPdf } from './open-pdf';

/** How many pages a PDF has, and those from "5-12" as a PDF of their own. */
export function takePdfPages(bytes: Buffer, range = ''): Promise<PdfPages> {
  return withPdf(bytes, async (pdf) => {
    const { numPages: count } = pdf;
    const [, first, last = first] = /^\s*(\d+)(?:\s*-\s*(\d+))?\s*$/.exec(range) ?? [];
    const start = Number(first);
    const end = Math.min(Number(last), count);
    if (!(start >= 1 && start <= end)) return { count };
    return {
      count,
      part: await pdf.extractPages([{ document: null, includePages: [[start - 1, end - 1]] }]),
    };
  });
}
