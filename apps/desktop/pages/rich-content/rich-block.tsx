import { Suspense } from 'react';
import { BlockBoundary } from './block-boundary';
import { CodeBlock } from './code/code-block';
import { BlockLoadingPlaceholder, LazyRender } from './lazy-render';
import { RICH_BLOCKS, type RichBlockKind, type RichBlockProps } from './rich-blocks';

export function RichBlock({
  kind,
  code,
  showExpandButton,
}: Omit<RichBlockProps, 'className'> & { kind: RichBlockKind }) {
  const { label, view: View } = RICH_BLOCKS[kind];
  const source = <CodeBlock code={code} language={kind} className="my-2" />;
  if (!View) return source;

  const placeholder = label && <BlockLoadingPlaceholder label={label} />;
  const block = (
    <BlockBoundary code={code} fallback={source}>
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
