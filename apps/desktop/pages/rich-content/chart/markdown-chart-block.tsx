/*
 * Turns the source of a chart block into a framed chart, with a button that shows the same chart
 * larger in an overlay. The source is parsed first; if that fails, a notice and the source itself
 * are shown instead. Both sizes go through Chart, which loads the renderer on demand and attaches
 * a table of the figures for copying.
 */
import { readBlockTable } from '@ostral/core/blocks/block-table';
import { type ChartSpec, parseChartSpec } from '@ostral/core/charts/chart-spec';
import { ChartColumn, CircleAlert } from 'lucide-react';
import { lazy, Suspense, useMemo, useState } from 'react';
import { cn } from '../../ui/cn';
import { Skeleton } from '../../ui/skeleton';
import { CodeBlock } from '../code/code-block';
import { useCopiedForm } from '../copied-selection';
import { BlockFrame, FullscreenButton } from '../frame/block-frame';
import { PreviewOverlay } from '../preview/preview-overlay';
import type { RichBlockProps } from '../rich-block-props';
import { drawCopiedTable } from '../table/copied-cells';

/**
 * Loaded when the first chart is drawn, so that pages without a chart do not have to fetch the
 * chart library.
 */
const MarkdownChartRenderer = lazy(() => import('./markdown-chart-renderer'));

function Chart({ code, spec, height }: { code: string; spec: ChartSpec; height: number }) {
  // A text has only the figures at its axes, which are none of its own.
  const figures = useCopiedForm(() => {
    // The table is read from the source and not from the parsed spec. If no table can be read,
    // there is no copied form.
    const table = readBlockTable('chart', code);
    return table && drawCopiedTable(table);
  });
  // The placeholder has the height of the chart, so the text below does not jump when the renderer
  // arrives.
  return (
    <div data-copied-as={figures}>
      <Suspense fallback={<Skeleton style={{ height }} />}>
        <MarkdownChartRenderer spec={spec} height={height} />
      </Suspense>
    </div>
  );
}

/**
 * Keeps the source readable, so that the content of a broken block is not lost to the reader.
 */
function InvalidChart({ code, className }: RichBlockProps) {
  return (
    <div className={cn('overflow-hidden rounded-lg border border-destructive/20', className)}>
      <div className="flex items-center gap-1.5 bg-destructive-5 px-3 py-2 font-sans text-destructive-text text-xs">
        <CircleAlert className="size-3.5 shrink-0" />
        Chart could not be rendered: expected valid JSON matching the chart schema
      </div>
      <CodeBlock code={code} language="json" className="rounded-none border-0" />
    </div>
  );
}

export default function MarkdownChartBlock({ code, className }: RichBlockProps) {
  // Keeps the same spec object until the source changes. The renderer relies on that: it rebuilds
  // its rows whenever the data has a new identity.
  const spec = useMemo(() => parseChartSpec(code), [code]);
  const [expanded, setExpanded] = useState(false);
  // Comes after the hooks, so that a source which becomes valid later does not change the number
  // of hooks between renders.
  if (!spec) return <InvalidChart code={code} className={className} />;
  // The overlay draws a second chart from the same spec, 500px high where the one in the text has
  // 280px. Closing it only clears the flag.
  return (
    <BlockFrame
      title={spec.title}
      actions={<FullscreenButton onClick={() => setExpanded(true)} />}
      className={className}
    >
      <div className="pl-3">
        <Chart code={code} spec={spec} height={280} />
      </div>
      <PreviewOverlay
        isOpen={expanded}
        onClose={() => setExpanded(false)}
        typeBadge={{ icon: ChartColumn, label: 'Chart', variant: 'blue' }}
        title={spec.title}
        subtitle={`${spec.type} · ${spec.data.length} points`}
      >
        <div className="px-6">
          <div className="mx-auto max-w-6xl rounded-xl bg-background p-4 shadow-minimal">
            <Chart code={code} spec={spec} height={500} />
          </div>
        </div>
      </PreviewOverlay>
    </BlockFrame>
  );
}
