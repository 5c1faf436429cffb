import { useMemo } from 'react';
import { cn } from '../../ui/cn';
import { CodeBlock } from '../code/code-block';
import type { RichBlockProps } from '../rich-block-props';
import { DiffView } from './diff-view';
import { parsePatchFiles, withDiffHunkHeader } from './unified-diff';

export default function MarkdownDiffBlock({ code, className }: RichBlockProps) {
  const [fileDiff, otherFile] = useMemo(() => parsePatchFiles(withDiffHunkHeader(code)), [code]);
  // The view names no files, so a patch of several is clearer as it was written.
  if (!fileDiff || otherFile) return <CodeBlock code={code} language="diff" className={className} />;
  return (
    <div className={cn('overflow-hidden rounded-lg border bg-foreground/2 py-1.5', className)}>
      <DiffView fileDiff={fileDiff} />
    </div>
  );
}
