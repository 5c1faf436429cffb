/*
 * Draws the code as a diff, or as an ordinary code block when no diff can be read from it.
 */
import { readDiffBlock } from '@ostral/core/blocks/unified-diff';
import { useMemo } from 'react';
import { cn } from '../../ui/cn';
import { CodeBlock } from '../code/code-block';
import type { RichBlockProps } from '../rich-block-props';
import { DiffView } from './diff-view';

export default function MarkdownDiffBlock({ code, className }: RichBlockProps) {
  // Kept while `code` is unchanged, because `DiffView` memoises by the identity of the hunks.
  const fileDiff = useMemo(() => readDiffBlock(code), [code]);
  if (!fileDiff) return <CodeBlock code={code} language="diff" className={className} />;
  return (
    <div className={cn('overflow-hidden rounded-lg border bg-foreground/2 py-1.5', className)}>
      <DiffView fileDiff={fileDiff} />
    </div>
  );
}
