/*
 * Lays buttons over the links of a PDF page. Annotations are read once per page and reduced to web
 * or mail links and links within the document. A click opens the address or resolves the
 * destination to a page index for `onGoToPage`.
 */
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { useEffect, useState } from 'react';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { isWebOrMailLink } from '../file-preview/is-web-or-mail-link';

interface LinkAnnotation {
  id: string;
  subtype: string;
  rect: [number, number, number, number];
  url?: string;
  dest?: string | unknown[];
}

/**
 * PDF coordinates usually run upwards from the bottom, so the converted corners can swap, hence
 * `min` and `abs`. On an unrotated page of 600 by 800 from the origin, [60, 700, 180, 740] gives
 * left 10%, top 7.5%, width 20% and height 5%. Percentages keep the place right at any display
 * size.
 */
export function placeOnPage(page: PDFPageProxy, [left, bottom, right, top]: LinkAnnotation['rect']) {
  const viewport = page.getViewport({ scale: 1 });
  const [x1, y1] = viewport.convertToViewportPoint(left, bottom);
  const [x2, y2] = viewport.convertToViewportPoint(right, top);
  return {
    left: `${(Math.min(x1, x2) / viewport.width) * 100}%`,
    top: `${(Math.min(y1, y2) / viewport.height) * 100}%`,
    width: `${(Math.abs(x2 - x1) / viewport.width) * 100}%`,
    height: `${(Math.abs(y2 - y1) / viewport.height) * 100}%`,
  };
}

/**
 * A string names a destination that must be looked up first. The first entry of a destination is
 * either a page index already or a reference to be resolved into one.
 */
async function pageIndexOf(pdf: PDFDocumentProxy, dest: LinkAnnotation['dest']): Promise<number> {
  const [target] = (typeof dest === 'string' ? await pdf.getDestination(dest) : dest) ?? [];
  return typeof target === 'number' ? target : pdf.getPageIndex(target);
}

interface PdfLinksProps {
  pdf: PDFDocumentProxy;
  page: PDFPageProxy;
  onGoToPage: (index: number) => void;
}

/** A page's links. They are buttons, so that nothing in a document can navigate the window. */
export function PdfLinks({ pdf, page, onGoToPage }: PdfLinksProps) {
  const { onOpenUrl } = usePlatformActionsContext();
  const [links, setLinks] = useState<LinkAnnotation[]>([]);

  useEffect(() => {
    page.getAnnotations().then(
      (annotations: LinkAnnotation[]) =>
        setLinks(
          annotations.filter(
            ({ subtype, url, dest }) => subtype === 'Link' && (url ? isWebOrMailLink(url) : dest),
          ),
        ),
      (error) => console.warn('Failed to read the links of a PDF page:', error),
    );
  }, [page]);

  function follow({ url, dest }: LinkAnnotation) {
    // An address takes precedence over a destination when a link has both.
    if (url) onOpenUrl?.(url);
    else
      pageIndexOf(pdf, dest).then(onGoToPage, (error) => console.warn('Failed to follow a PDF link:', error));
  }

  return links.map((link) => (
    <button
      key={link.id}
      type="button"
      title={link.url ?? 'Go to section'}
      className="focus-ring absolute cursor-pointer hover:bg-accent/10"
      style={placeOnPage(page, link.rect)}
      onClick={() => follow(link)}
    />
  ));
}
