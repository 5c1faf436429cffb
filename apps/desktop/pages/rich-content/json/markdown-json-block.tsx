/*
 * Draws a JSON code block as a tree, or as ordinary code when it cannot be parsed.
 */
import { parseExactJson } from '@ostral/core/json/exact-json';
import { useMemo } from 'react';
import { CodeBlock } from '../code/code-block';
import { BlockFrame, FormatLabel, REVEAL_ON_HOVER } from '../frame/block-frame';
import { CopyButton } from '../frame/copy-button';
import type { RichBlockProps } from '../rich-block-props';
import { JsonTree } from './json-tree';
import { parseNestedJson } from './parse-nested-json';

/**
 * JSON cannot express undefined, so it can stand for a failed parse, while null, false and 0 still
 * reach the tree.
 */
function parseBlock(code: string): unknown {
  try {
    return parseNestedJson(parseExactJson(code));
  } catch {
    return undefined;
  }
}

export default function MarkdownJsonBlock({ code, className }: RichBlockProps) {
  const value = useMemo(() => parseBlock(code), [code]);
  if (value === undefined) return <CodeBlock code={code} language="json" className={className} />;
  // The button copies the block as written. The tree can differ from it, since texts that hold
  // JSON are unpacked there.
  return (
    <BlockFrame
      title={<FormatLabel>json</FormatLabel>}
      actions={
        <CopyButton
          content={code}
          title="Copy JSON"
          failureLog="Failed to copy JSON:"
          size="sm"
          className={REVEAL_ON_HOVER}
        />
      }
      className={className}
    >
      <div className="overflow-x-auto px-3 py-2">
        <JsonTree value={value} openDepth={2} />
      </div>
    </BlockFrame>
  );
}
