import type { ComponentType } from 'react';

export interface RichBlockProps {
  /** The text of the fenced block. While a reply streams it may be incomplete. */
  code: string;
  className?: string;
  /** Given to diagrams only. */
  showExpandButton?: boolean;
}

interface RichBlockDefinition {
  /** A block with a label is deferred: the label stands in until the block comes near the viewport. */
  label?: string;
  /** Wrap it in `lazy`, so that its libraries load on first use. Without a view the block shows as code. */
  view?: ComponentType<RichBlockProps>;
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
  diff: { label: 'Loading diff…' },
  json: { label: 'Loading JSON…' },
  datatable: { label: 'Loading table…' },
  chart: { label: 'Loading chart…' },
  spreadsheet: { label: 'Loading spreadsheet…' },
  'html-preview': { label: 'Loading preview…' },
  'pdf-preview': { label: 'Loading PDF…' },
  'image-preview': {},
  qr: {},
  mermaid: { label: 'Loading diagram…' },
};

export function isRichBlockKind(tag: string | undefined): tag is RichBlockKind {
  return tag !== undefined && Object.hasOwn(RICH_BLOCKS, tag);
}
