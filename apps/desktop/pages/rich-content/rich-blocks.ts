import { type ComponentType, lazy } from 'react';
import type { RichBlockProps } from './rich-block-props';

interface RichBlockDefinition {
  /** Wrapped in `lazy`, so that its libraries load on first use. */
  view: ComponentType<RichBlockProps>;
  /** Names the block in the log when it fails to draw. */
  name: string;
  /** The language in which the block's text is shown when it fails to draw. */
  language: string;
  /** A block with a label is deferred: the label stands in until the block comes near the viewport. */
  label?: string;
}

export type RichBlockKind =
  | 'diff'
  | 'json'
  | 'datatable'
  | 'chart'
  | 'spreadsheet'
  | 'html-preview'
  | 'pdf-preview'
  | 'image-preview'
  | 'qr'
  | 'mermaid';

/** The language tags of fenced blocks that are drawn as something other than code. */
export const RICH_BLOCKS: Record<RichBlockKind, RichBlockDefinition> = {
  diff: {
    view: lazy(() => import('./diff/markdown-diff-block')),
    name: 'MarkdownDiffBlock',
    language: 'diff',
    label: 'Loading diff…',
  },
  json: {
    view: lazy(() => import('./json/markdown-json-block')),
    name: 'MarkdownJsonBlock',
    language: 'json',
    label: 'Loading JSON…',
  },
  datatable: {
    view: lazy(() => import('./table/markdown-datatable-block')),
    name: 'MarkdownDatatableBlock',
    language: 'json',
    label: 'Loading table…',
  },
  chart: {
    view: lazy(() => import('./chart/markdown-chart-block')),
    name: 'MarkdownChartBlock',
    language: 'json',
    label: 'Loading chart…',
  },
  spreadsheet: {
    view: lazy(() => import('./table/markdown-spreadsheet-block')),
    name: 'MarkdownSpreadsheetBlock',
    language: 'json',
    label: 'Loading spreadsheet…',
  },
  'html-preview': {
    view: lazy(() => import('./html/markdown-html-block')),
    name: 'MarkdownHtmlBlock',
    language: 'json',
    label: 'Loading preview…',
  },
  'pdf-preview': {
    view: lazy(() => import('./pdf/markdown-pdf-block')),
    name: 'MarkdownPdfBlock',
    language: 'json',
    label: 'Loading PDF…',
  },
  'image-preview': {
    view: lazy(() => import('./image/markdown-image-block')),
    name: 'MarkdownImageBlock',
    language: 'json',
  },
  qr: { view: lazy(() => import('./qr/qr-code-block')), name: 'QrCodeBlock', language: 'text' },
  mermaid: {
    view: lazy(() => import('./diagram/mermaid-diagram-block')),
    name: 'MermaidDiagramBlock',
    language: 'mermaid',
    label: 'Loading diagram…',
  },
};

export function isRichBlockKind(tag: string | undefined): tag is RichBlockKind {
  return tag !== undefined && Object.hasOwn(RICH_BLOCKS, tag);
}
