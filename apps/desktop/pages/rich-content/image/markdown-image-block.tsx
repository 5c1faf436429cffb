/*
 * Draws a preview block for one or more images described by the JSON in a code block. The chosen
 * index gives a path, and the path drives the load whose cache feeds the picture in the block. The
 * enlarged view goes through the same load function.
 */
import { ImageIcon } from 'lucide-react';
import { useMemo, useState } from 'react';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { CodeBlock } from '../code/code-block';
import { FileContextMenu } from '../file-preview/file-context-menu';
import { PreviewBlockFrame } from '../file-preview/preview-block-frame';
import { parsePreviewBlockSpec } from '../file-preview/preview-block-spec';
import { PreviewLoadStatus } from '../file-preview/preview-load-status';
import { usePreviewLoad } from '../file-preview/use-preview-load';
import type { RichBlockProps } from '../rich-block-props';
import { ImagePreviewOverlay } from './image-preview-overlay';

export default function MarkdownImageBlock({ code, className }: RichBlockProps) {
  const spec = useMemo(() => parsePreviewBlockSpec(code), [code]);
  const [index, setIndex] = useState(0);
  const [expanded, setExpanded] = useState(false);
  // Without a spec or an item at this index the path is empty, so the hook below can still be
  // called.
  const src = spec?.items[index]?.src ?? '';
  const { onReadFileDataUrl } = usePlatformActionsContext();
  const { state, load } = usePreviewLoad(src, onReadFileDataUrl, 'Failed to load image');
  // This return has to stay below the hooks, because React needs the same hooks in the same order
  // on each render.
  if (!spec) return <CodeBlock code={code} language="json" className={className} />;

  // Looked up by path, so after a switch to another item the former picture is not shown under the
  // new one.
  const dataUrl = state.cache.get(src);
  // The overlay needs a promise, but load can return nothing. The rejection given in its place
  // reaches the overlay as a failed load.
  return (
    <PreviewBlockFrame
      icon={ImageIcon}
      title={spec.title || 'Image Preview'}
      items={spec.items}
      activeIndex={index}
      onSelect={setIndex}
      onExpand={() => setExpanded(true)}
      className={className}
    >
      {dataUrl && (
        <FileContextMenu filePath={src}>
          <img
            src={dataUrl}
            alt={spec.title || 'Generated image'}
            draggable={false}
            className="block w-full"
          />
        </FileContextMenu>
      )}
      <PreviewLoadStatus state={state} src={src} loadingText="Loading image…" />
      <ImagePreviewOverlay
        isOpen={expanded}
        onClose={() => setExpanded(false)}
        filePath={src}
        loadDataUrl={(path) => load(path) ?? Promise.reject(new Error('Cannot load image'))}
      />
    </PreviewBlockFrame>
  );
}
