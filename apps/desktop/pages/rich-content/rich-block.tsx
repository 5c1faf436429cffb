import { readBlockTable } from '@ostral/core/blocks/block-table';
import { Suspense } from 'react';
import { useSoughtText } from '../stores/app/sought-text-store';
import { BlockBoundary } from './block-boundary';
import { CodeBlock } from './code/code-block';
import { BlockLoadingPlaceholder, LazyRender } from './lazy-render';
import type { RichBlockProps } from './rich-block-props';
import { RICH_BLOCKS, type RichBlockKind } from './rich-blocks';

/** Tables and charts write their figures otherwise than their JSON. What a file holds is known once it is drawn. */
function holds(kind: RichBlockKind, code: string, sought: RegExp): boolean {
  const table = readBlockTable(kind, code);
  // Without a readable table, these three kinds count as a hit for any pattern, while the others
  // are judged by their raw code.
  if (!table) return ['datatable', 'spreadsheet', 'html-preview'].includes(kind) || sought.test(code);
  return [[table.title ?? ''], table.head, ...table.rows].some((texts) =>
    texts.some((text) => sought.test(text)),
  );
}

export function RichBlock({
  kind,
  code,
  showExpandButton,
}: Omit<RichBlockProps, 'className'> & { kind: RichBlockKind }) {
  const { label, name, language, view: View } = RICH_BLOCKS[kind];
  // With no pattern nothing is sought, and the code is not parsed.
  const isSought = useSoughtText(({ pattern }) => pattern !== null && holds(kind, code, pattern));
  const source = <CodeBlock code={code} language={language} className="my-2" />;

  const placeholder = label && <BlockLoadingPlaceholder label={label} />;
  const block = (
    <BlockBoundary
      code={code}
      fallback={source}
      onError={(error) => console.warn(`[${name}] Render failed, falling back to CodeBlock:`, error)}
    >
      <Suspense fallback={placeholder}>
        <View code={code} className={label ? undefined : 'my-2'} showExpandButton={showExpandButton} />
      </Suspense>
    </BlockBoundary>
  );
  return (
    <div data-block={kind}>
      {label ? (
        <LazyRender className="my-2" placeholder={placeholder} isWanted={isSought}>
          {block}
        </LazyRender>
      ) : (
        block
      )}
    </div>
  );
}
