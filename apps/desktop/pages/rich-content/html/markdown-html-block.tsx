/*
 * Renders the JSON of a code block as a card that previews HTML files, with a fullscreen view on
 * demand. Both views draw on one `usePreviewLoad` state, so a file read for one is at hand for the
 * other. Paging changes an index, the index gives the path to read, and the finished read lands in
 * the cache from which both views render.
 */
import { Globe } from 'lucide-react';
import { useMemo, useState } from 'react';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { CodeBlock } from '../code/code-block';
import { PreviewBlockFrame } from '../file-preview/preview-block-frame';
import { parsePreviewBlockSpec } from '../file-preview/preview-block-spec';
import { PreviewLoadStatus } from '../file-preview/preview-load-status';
import { usePreviewLoad } from '../file-preview/use-preview-load';
import { BottomFade } from '../frame/block-frame';
import type { RichBlockProps } from '../rich-block-props';
import { HtmlFrame } from './html-frame';
import { HtmlPreviewOverlay } from './html-preview-overlay';

export default function MarkdownHtmlBlock({ code, className }: RichBlockProps) {
  const spec = useMemo(() => parsePreviewBlockSpec(code), [code]);
  // Kept apart from the fullscreen index. Opening the fullscreen view copies this one over, but
  // closing does not copy it back, so the card stays on the item it had.
  const [inlineIndex, setInlineIndex] = useState(0);
  /** Undefined while the fullscreen view is closed. */
  const [fullscreenIndex, setFullscreenIndex] = useState<number>();
  const { onReadFile } = usePlatformActionsContext();
  // While open, the fullscreen view decides what is read: with the card at 0 and fullscreen at 2,
  // that is item 2. It takes `??` here because 0 is a valid fullscreen index, which `||` would
  // pass over in favour of the card's.
  const wantedSrc = spec?.items[fullscreenIndex ?? inlineIndex]?.src ?? '';
  const { state } = usePreviewLoad(wantedSrc, onReadFile, 'Failed to read HTML file');
  // Text that yields no items is shown as the code it is. This return must stay below the hooks,
  // which React needs in the same order on each render.
  if (!spec) return <CodeBlock code={code} language="json" className={className} />;

  const { title, items } = spec;
  // The card goes by its own index, not by `wantedSrc`, or paging in fullscreen would also change
  // the card behind it.
  const inlineSrc = items[inlineIndex]?.src ?? '';
  return (
    <PreviewBlockFrame
      icon={Globe}
      title={title || 'HTML Preview'}
      items={items}
      activeIndex={inlineIndex}
      onSelect={setInlineIndex}
      onExpand={() => setFullscreenIndex(inlineIndex)}
      className={className}
    >
      <div className="relative max-h-100 overflow-hidden">
        {/* Documents that were shown stay loaded, so that paging back to one is instant. */}
        {[...state.cache].map(([src, html]) => (
          <HtmlFrame
            key={src}
            html={html}
            label={items.find((item) => item.src === src)?.label || title || 'HTML Preview'}
            hidden={src !== inlineSrc}
            className="h-100"
          />
        ))}
        <PreviewLoadStatus state={state} src={inlineSrc} />
        {state.cache.has(inlineSrc) && <BottomFade />}
      </div>
      {fullscreenIndex !== undefined && (
        <HtmlPreviewOverlay
          onClose={() => setFullscreenIndex(undefined)}
          title={title}
          items={items}
          activeIndex={fullscreenIndex}
          onSelect={setFullscreenIndex}
          documents={state}
        />
      )}
    </PreviewBlockFrame>
  );
}
