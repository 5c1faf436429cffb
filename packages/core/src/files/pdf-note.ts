/** As pdf.js describes what lies on a page. */
export interface PdfAnnotation {
  subtype: string;
  titleObj?: { str: string };
  contentsObj?: { str: string };
}

/** The page's own, and the windows that notes open in. */
const NO_NOTES = ['Link', 'Widget', 'Popup'];

/** What somebody has noted there, behind their name. A page as it is drawn shows no more than a sign of it. */
export function pdfNoteOf({ subtype, titleObj, contentsObj }: PdfAnnotation): string | undefined {
  const text = contentsObj?.str.trim();
  if (!text || NO_NOTES.includes(subtype)) return undefined;
  return titleObj?.str ? `${titleObj.str}: ${text}` : text;
}
