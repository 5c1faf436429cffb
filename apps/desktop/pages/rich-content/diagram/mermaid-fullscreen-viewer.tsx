/*
 * Shows a rendered diagram in an overlay where it can be zoomed and dragged. The zoom hook owns
 * the view: the viewport passes mouse events to it, the toolbar calls it for steps and presets,
 * and its scale and offset come back as one CSS transform.
 */
import { Workflow } from 'lucide-react';
import { cn } from '../../ui/cn';
import { TrustedHtml } from '../../ui/trusted-html';
import { PreviewOverlay } from '../preview/preview-overlay';
import { useMermaidZoom } from './use-mermaid-zoom';
import { ZoomToolbar } from './zoom-toolbar';

interface MermaidFullscreenViewerProps {
  svg: string;
  /**
   * The Mermaid source, needed only for the toolbar's copy button.
   */
  code: string;
  onClose: () => void;
}

/** Mount it only while it is open, so that every opening starts from the default view. */
export function MermaidFullscreenViewer({ svg, code, onClose }: MermaidFullscreenViewerProps) {
  const zoom = useMermaidZoom(svg);
  // In the transform below, translate stands before scale, so an offset of 10 moves the diagram by
  // 10 screen pixels at any scale; swapped, it would be 40 at scale 4.
  const { scale, translate, isAnimating } = zoom.state;
  return (
    <PreviewOverlay
      isOpen
      onClose={onClose}
      title="Mermaid Diagram"
      typeBadge={{ icon: Workflow, label: 'Diagram', variant: 'purple' }}
      headerActions={<ZoomToolbar code={code} zoom={zoom} />}
    >
      <div
        ref={zoom.containerRef}
        role="application"
        aria-label="Mermaid diagram viewport"
        className={cn(
          'absolute inset-0 flex select-none items-center justify-center overflow-hidden',
          zoom.isDragging ? 'cursor-grabbing' : 'cursor-grab',
        )}
        onMouseDown={zoom.startDrag}
        onDoubleClick={zoom.reset}
        onTransitionEnd={zoom.stopAnimating}
      >
        <TrustedHtml
          html={svg}
          source="mermaid-rendered-svg"
          className="shrink-0"
          style={{
            transform: `translate(${translate.x}px, ${translate.y}px) scale(${scale})`,
            transition: isAnimating ? 'transform 150ms ease-out' : undefined,
          }}
        />
      </div>
    </PreviewOverlay>
  );
}
