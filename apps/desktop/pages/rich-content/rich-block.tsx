import { Suspense } from 'react';
import { BlockBoundary } from './block-boundary';
import { CodeBlock } from './code/code-block';
import { BlockLoadingPlaceholder, LazyRender } from './lazy-render';
import type { RichBlockProps } from './rich-block-props';
import { RICH_BLOCKS, type RichBlockKind } from './rich-blocks';

export function RichBlock({
  kind,
  code,
  showExpandButton,
}: Omit<RichBlockProps, 'className'> & { kind: RichBlockKind }) {
  const { label, name, language, view: View } = RICH_BLOCKS[kind];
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
        <LazyRender className="my-2" placeholder={placeholder}>
          {block}
        </LazyRender>
      ) : (
        block
      )}
    </div>
  );
}
