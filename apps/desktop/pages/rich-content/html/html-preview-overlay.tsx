/*
 * Shows one HTML document of a preview block in an overlay. The caller owns both the index and the
 * loaded documents: this view looks up the active one in the cache, shows the load status beside
 * it and reports paging back. The card stays transparent until its frame has loaded and been
 * measured, then takes the size of the page.
 */
import { Globe } from 'lucide-react';
import { useState } from 'react';
import { flushSync } from 'react-dom';
import { cn } from '../../ui/cn';
import type { PreviewItem } from '../file-preview/preview-block-spec';
import { PreviewItemPager } from '../file-preview/preview-item-pager';
import { PreviewLoadStatus } from '../file-preview/preview-load-status';
import type { PreviewLoadState } from '../file-preview/use-preview-load';
import { CopyButton } from '../frame/copy-button';
import { PreviewOverlay } from '../preview/preview-overlay';
import { HtmlFrame } from './html-frame';
import { type DocumentSize, measureDocument } from './measure-document';

/**
 * In pixels, and counted twice in the card's width: a page measured at 800 wide gets a card of at
 * most 928.
 */
const CARD_SIDE_PADDING = 64;

/**
 * Each `src` needs its own key where this is used. In a reused card, the next page would show at
 * the size of the former one until it had loaded.
 */
function DocumentCard({ html, label }: { html: string; label: string }) {
  // Undefined until the first load. Until then the frame is 200 pixels shorter than the window and
  // the card has no width limit, but both are unseen, so the jump to the measured size is too.
  const [size, setSize] = useState<DocumentSize>();
  return (
    <div className="px-6">
      <div
        className={cn(
          'mx-auto rounded-xl bg-white pt-6 pb-9 shadow-minimal transition-opacity duration-200',
          !size && 'opacity-0',
        )}
        style={{ paddingInline: CARD_SIDE_PADDING, maxWidth: size && size.width + 2 * CARD_SIDE_PADDING }}
      >
        <HtmlFrame
          html={html}
          label={label}
          className="min-h-100"
          style={{ height: size?.height ?? 'calc(100vh - 200px)' }}
          // Painted at its old size, the page would get a scroll bar, which takes room from it and so stays.
          onLoaded={(content) => flushSync(() => setSize(measureDocument(content)))}
        />
      </div>
    </div>
  );
}

interface HtmlPreviewOverlayProps {
  onClose: () => void;
  title?: string;
  items: PreviewItem[];
  activeIndex: number;
  onSelect: (index: number) => void;
  documents: PreviewLoadState<string>;
}

export function HtmlPreviewOverlay({
  onClose,
  title,
  items,
  activeIndex,
  onSelect,
  documents,
}: HtmlPreviewOverlayProps) {
  // An index outside the list gives an empty path and no label instead of throwing.
  const { src = '', label } = items[activeIndex] ?? {};
  const html = documents.cache.get(src);
  return (
    <PreviewOverlay
      isOpen
      onClose={onClose}
      typeBadge={{ icon: Globe, label: 'HTML', variant: 'blue' }}
      title={title || label || 'HTML Preview'}
      headerActions={
        <>
          <PreviewItemPager items={items} activeIndex={activeIndex} onSelect={onSelect} size="md" />
          <CopyButton content={html ?? ''} title="Copy HTML" />
        </>
      }
    >
      {html && <DocumentCard key={src} html={html} label={label || title || 'HTML Preview'} />}
      <PreviewLoadStatus state={documents} src={src} />
    </PreviewOverlay>
  );
}
