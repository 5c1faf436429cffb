/*
 * Draws Mermaid source as an SVG inside a message, and shows the source as a code block while it
 * does not render. One SVG string feeds both the inline drawing, which reads its size from the
 * markup to choose a scale, and the fullscreen viewer, which is mounted only while `expanded` is
 * set.
 */
import { renderMermaidSvg } from '@ostral/mermaid/render';
import type { MermaidRenderOptions } from '@ostral/mermaid/svg/document';
import { useMemo, useState } from 'react';
import { cn } from '../../ui/cn';
import { TrustedHtml } from '../../ui/trusted-html';
import { useElementSize } from '../../ui/use-element-size';
import { CodeBlock } from '../code/code-block';
import { useCopiedSource } from '../copied-selection';
import { FullscreenButton } from '../frame/block-frame';
import { useScrollFadeMask } from '../frame/use-scroll-fade-mask';
import type { RichBlockProps } from '../rich-block-props';
import './diagram-font.css';
import { inlineDiagramScale, readSvgSize } from './diagram-size';
import { MermaidFullscreenViewer } from './mermaid-fullscreen-viewer';

/** Only references go in, so a drawing follows the theme without being made again. */
const THEME_COLORS: MermaidRenderOptions = {
  bg: 'var(--background)',
  fg: 'var(--foreground)',
  accent: 'var(--accent)',
  line: 'var(--foreground-30)',
  muted: 'var(--muted-foreground)',
  surface: 'var(--foreground-3)',
  border: 'var(--foreground-20)',
  transparent: true,
};

/**
 * Used until the area has a measured width, so that the first draw already has something to scale
 * against.
 */
const UNMEASURED_WIDTH = 600;

/** Undefined for text that is not a diagram, or not yet one. */
function useMermaidSvg(code: string): string | undefined {
  return useMemo(() => {
    // A failed render is remembered like a drawing, and is tried again only when `code` changes.
    try {
      return renderMermaidSvg(code, THEME_COLORS);
    } catch {
      return undefined;
    }
  }, [code]);
}

function InlineDiagram({ svg }: { svg: string }) {
  const [sizeRef, area] = useElementSize();
  const { scrollRef, maskImage } = useScrollFadeMask(32);
  const size = readSvgSize(svg);
  // A 1000 by 400 diagram in 600 px gets 0.6 and so a box of 600 by 240. When no scale results,
  // the SVG keeps its own size and is centred.
  const scale = size && inlineDiagramScale(size, area.width ?? UNMEASURED_WIDTH);
  return (
    <div ref={sizeRef}>
      <div ref={scrollRef} className="overflow-x-auto overflow-y-hidden" style={{ maskImage }}>
        <TrustedHtml
          html={svg}
          source="mermaid-rendered-svg"
          className={scale ? '*:size-full' : 'mx-auto w-fit'}
          style={size && scale ? { width: size.width * scale, height: size.height * scale } : undefined}
        />
      </div>
    </div>
  );
}

export default function MermaidDiagramBlock({ code, className, showExpandButton = true }: RichBlockProps) {
  const svg = useMermaidSvg(code);
  const source = useCopiedSource(() => code);
  const [expanded, setExpanded] = useState(false);
  // Stands below the hooks, since React needs them in the same order whether or not the code
  // renders.
  if (!svg) return <CodeBlock code={code} language="mermaid" className={className} />;
  return (
    <div data-copied-as={source} className={cn('group/block relative', className)}>
      <InlineDiagram svg={svg} />
      {showExpandButton && (
        <FullscreenButton
          className="absolute top-1 right-1 bg-card shadow-minimal"
          onClick={() => setExpanded(true)}
        />
      )}
      {expanded && <MermaidFullscreenViewer svg={svg} code={code} onClose={() => setExpanded(false)} />}
    </div>
  );
}
